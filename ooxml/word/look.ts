/** The formats of a text that change its meaning. */
import type { XmlElement } from "../xml/index.ts";

/** A format. Missing properties come from other styles. */
export interface Look {
  readonly isHidden?: boolean;
  readonly isStruck?: boolean;
  readonly isCapital?: boolean;
  /** Whether the text is white and has no background colour of its own. */
  readonly isWhite?: boolean;
  readonly height?: "raised" | "lowered" | "level";
  /** The font for letters and symbols. */
  readonly font?: string;
}

/** The empty format. Most texts have it, so it is compared by identity. */
export const PLAIN: Look = {};
/** The minimum distance for superscripts, relative to the font size. */
const MIN_SHIFT = 0.3;
const HEIGHTS = new Map([
  ["superscript", "raised"],
  ["subscript", "lowered"],
] as const);

/** A toggle property without a value is on. */
export function isOn(property: XmlElement | undefined): boolean {
  return property !== undefined && !/^(?:0|false|off)$/.test(property.attr("w:val") ?? "");
}

/** The format that run properties (`w:rPr`) contain themselves. */
export function statedLook(properties: XmlElement | undefined): Look {
  if (!properties || properties.children.length === 0) return PLAIN;
  const look: { -readonly [Name in keyof Look]: Look[Name] } = {};
  for (const property of properties.children) {
    if (property.name === "w:vanish") look.isHidden = isOn(property);
    else if (property.name === "w:strike" || property.name === "w:dstrike") look.isStruck ||= isOn(property);
    else if (property.name === "w:caps") look.isCapital = isOn(property);
    else if (property.name === "w:color")
      look.isWhite = /^ffffff$/i.test(property.attr("w:val") ?? "") && !hasGround(properties);
    else if (property.name === "w:vertAlign")
      look.height = HEIGHTS.get(property.attr("w:val") as "superscript") ?? "level";
    else if (property.name === "w:rFonts") {
      const font = property.attr("w:ascii") ?? property.attr("w:hAnsi");
      if (font) look.font = font;
    }
  }
  const height = look.height ?? placedHeight(properties);
  if (height) look.height = height;
  for (const _ in look) return look;
  return PLAIN;
}

/** Whether a text, a cell or a table has a colour below it. */
export function hasGround(properties: XmlElement | undefined): boolean {
  const [shade, mark] = [properties?.child("w:shd"), properties?.child("w:highlight")?.attr("w:val")];
  const isPlain = /^(?:clear|nil)?$/.test(shade?.attr("w:val") ?? "") && !shade?.attr("w:themeFill");
  const isShaded = shade !== undefined && !(isPlain && /^(?:auto|ffffff)?$/i.test(shade.attr("w:fill") ?? ""));
  return isShaded || !/^(?:none|white)?$/.test(mark ?? "");
}

/**
 * Some programs write superscripts as small raised text. Smaller offsets are used to align whole lines with a picture.
 */
function placedHeight(properties: XmlElement): Look["height"] {
  const share =
    (properties.child("w:position")?.int("w:val") ?? 0) / (properties.child("w:sz")?.int("w:val") ?? Infinity);
  if (Math.abs(share) < MIN_SHIFT) return undefined;
  return share > 0 ? "raised" : "lowered";
}

/**
 * Combines formats. A toggle property that is on both in the paragraph style and in the character style is off. The
 * text's own properties have priority.
 */
export function combinedLook(paragraph: Look, character: Look, own: Look): Look {
  if (own === PLAIN && character === PLAIN) return paragraph;
  const toggled = (name: "isHidden" | "isStruck" | "isCapital") =>
    own[name] ?? (character[name] ?? false) !== (paragraph[name] ?? false);
  return {
    ...paragraph,
    ...character,
    ...own,
    isHidden: toggled("isHidden"),
    isStruck: toggled("isStruck"),
    isCapital: toggled("isCapital"),
  };
}
