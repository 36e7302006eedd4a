import type { XmlElement } from "../../../../ooxml/index.ts";
import { ANGLE_UNITS_PER_DEGREE, clamp, PERCENT_SCALE } from "../../../../shared/index.ts";
import { statedAttr } from "../scaled-attributes.ts";
import { channelToHex, hexToRgb, hslToRgb, type Rgb, rgbToHex, rgbToHsl } from "./color-space.ts";

const GAMMA = 2.2;
const NORMAL_FORM = /^#[0-9A-F]{6}$/;

/** The modifiers that are honoured, in the order in which they apply, whatever their order in the document. */
const MODIFIERS: readonly (readonly [name: string, apply: (rgb: Rgb, amount: number) => Rgb])[] = [
  ["a:satMod", saturate],
  ["a:lumMod", (rgb, amount) => eachChannel(rgb, (c) => c * amount)],
  ["a:lumOff", (rgb, amount) => eachChannel(rgb, (c) => c + 255 * amount)],
  ["a:shade", (rgb, amount) => inLinearLight(rgb, (light) => light * amount)],
  ["a:tint", (rgb, amount) => inLinearLight(rgb, (light) => light * amount + (1 - amount))],
];

/** Applies the modifier children of a colour element to a base colour, whose own alpha is dropped. */
export function applyColorMods(hex: string, mods?: XmlElement): string {
  if (!mods?.children.length && NORMAL_FORM.test(hex)) return hex;
  let rgb = offsetHueAndSaturation(hexToRgb(hex), mods);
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

/** The nodes of a colourful diagram all name one accent, and differ by these two offsets. */
function offsetHueAndSaturation(rgb: Rgb, mods: XmlElement | undefined): Rgb {
  const turns = (mods?.child("a:hueOff")?.int("val") ?? 0) / (360 * ANGLE_UNITS_PER_DEGREE);
  const saturation = modifierAmount(mods, "a:satOff") ?? 0;
  if (turns === 0 && saturation === 0) return rgb;
  const [h, s, l] = rgbToHsl(...rgb);
  return hslToRgb(h + turns - Math.floor(h + turns), clamp(s + saturation, 0, 1), l);
}

function saturate(rgb: Rgb, amount: number): Rgb {
  const [h, s, l] = rgbToHsl(...rgb);
  return hslToRgb(h, clamp(s * amount, 0, 1), l);
}

function inLinearLight(rgb: Rgb, change: (light: number) => number): Rgb {
  return eachChannel(rgb, (c) => 255 * Math.max(change((Math.max(c, 0) / 255) ** GAMMA), 0) ** (1 / GAMMA));
}

function eachChannel([r, g, b]: Rgb, change: (channel: number) => number): Rgb {
  return [change(r), change(g), change(b)];
}
