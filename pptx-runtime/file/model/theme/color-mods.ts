import type { XmlElement } from "../../../../ooxml/index.ts";
import { ANGLE_UNITS_PER_DEGREE, clamp, PERCENT_SCALE } from "../../../../shared/index.ts";
import { statedAttr } from "../scaled-attributes.ts";
import { channelToHex, hexToRgb, hslToRgb, type Rgb, rgbToHex, rgbToHsl } from "./color-space.ts";

const GAMMA = 2.2;
const NORMAL_FORM = /^#[0-9A-F]{6}$/;

/** These follow the changes of hue, saturation and lightness, in this order, whatever the document's. */
const MODIFIERS: readonly (readonly [name: string, apply: (rgb: Rgb, amount: number) => Rgb])[] = [
  ["a:shade", (rgb, amount) => inLinearLight(rgb, (light) => light * amount)],
  ["a:tint", (rgb, amount) => inLinearLight(rgb, (light) => light * amount + (1 - amount))],
];

/** Applies the modifier children of a colour element to a base colour, whose own alpha is dropped. */
export function applyColorMods(hex: string, mods?: XmlElement): string {
  if (!mods?.children.length && NORMAL_FORM.test(hex)) return hex;
  let rgb = adjustInHsl(hexToRgb(hex), mods);
  for (const [name, apply] of MODIFIERS) {
    const amount = modifierAmount(mods, name);
    if (amount !== undefined) rgb = apply(rgb, amount);
  }
  const alpha = modifierAmount(mods, "a:alpha") ?? 1;
  return rgbToHex(...rgb) + (alpha < 1 ? channelToHex(alpha * 255) : "");
}

function modifierAmount(mods: XmlElement | undefined, name: string): number | undefined {
  return statedAttr(mods?.child(name), "val", PERCENT_SCALE);
}

/** In one step, since a colour that passed through black or white on the way would have lost its hue. */
function adjustInHsl(rgb: Rgb, mods: XmlElement | undefined): Rgb {
  const turns = (mods?.child("a:hueOff")?.int("val") ?? 0) / (360 * ANGLE_UNITS_PER_DEGREE);
  const [satOff, satMod] = [modifierAmount(mods, "a:satOff") ?? 0, modifierAmount(mods, "a:satMod") ?? 1];
  const [lumOff, lumMod] = [modifierAmount(mods, "a:lumOff") ?? 0, modifierAmount(mods, "a:lumMod") ?? 1];
  if (turns === 0 && satOff === 0 && satMod === 1 && lumOff === 0 && lumMod === 1) return rgb;
  const [h, s, l] = rgbToHsl(...rgb);
  const saturation = clamp(clamp(s + satOff, 0, 1) * satMod, 0, 1);
  return hslToRgb(h + turns - Math.floor(h + turns), saturation, clamp(l * lumMod + lumOff, 0, 1));
}

function inLinearLight(rgb: Rgb, change: (light: number) => number): Rgb {
  return eachChannel(rgb, (c) => 255 * Math.max(change((Math.max(c, 0) / 255) ** GAMMA), 0) ** (1 / GAMMA));
}

function eachChannel([r, g, b]: Rgb, change: (channel: number) => number): Rgb {
  return [change(r), change(g), change(b)];
}
