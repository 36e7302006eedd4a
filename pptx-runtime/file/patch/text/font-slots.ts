/**
 * Writes the fonts of run properties. A font with East Asian characters is used for all scripts. Any other is only
 * written to `a:latin` and `a:cs`, so that East Asian text keeps a suitable font: the run's own, or else the theme's.
 */
import {
  appendAttr,
  getAttr,
  insertChildAfter,
  insertChildBefore,
  ownChild,
  ownChildren,
  ownChildXml,
  removeChildren,
  replaceSpan,
  setAttr,
  xmlTag,
} from "../../../../ooxml/index.ts";
import { isCjkFontFamily, isThemeFontReference } from "./font-families.ts";

/** The font for each kind of script. */
export interface FontSlots {
  readonly latin?: string;
  readonly ea?: string;
  readonly cs?: string;
}

const FONT_SLOTS = ["a:latin", "a:ea", "a:cs"];
const AFTER_FONT_SLOTS = ["a:sym", "a:hlinkClick", "a:hlinkMouseOver", "a:rtl", "a:extLst"];

export function familySlots(family: string): FontSlots {
  return isCjkFontFamily(family) ? { latin: family, ea: family, cs: family } : { latin: family, cs: family };
}

function slotXml(name: string, typeface: string | undefined): string {
  return typeface ? xmlTag(name, { typeface }) : "";
}

export function slotsXml({ latin, ea, cs }: FontSlots): string {
  return slotXml("a:latin", latin) + slotXml("a:ea", ea) + slotXml("a:cs", cs);
}

function preserveExistingEaFont(typeface: string | undefined): boolean {
  return !typeface || isThemeFontReference(typeface) || isCjkFontFamily(typeface);
}

function patchSlot(name: string, slot: string | undefined, family: string): string {
  if (name === "a:ea" && !isCjkFontFamily(family)) {
    return slot && preserveExistingEaFont(getAttr(slot, "typeface")) ? slot : "";
  }
  if (!slot) return slotXml(name, family);
  return (getAttr(slot, "typeface") === undefined ? appendAttr : setAttr)(slot, "typeface", family);
}

/**
 * Writes a font into an `a:rPr`. Existing elements keep their other attributes, and are written in the schema's order.
 */
export function patchFontSlots(rPr: string, family: string): string {
  const block = FONT_SLOTS.map((name) => patchSlot(name, ownChildXml(rPr, [name]), family)).join("");
  const existing = ownChildren(rPr).filter(
    ({ name }, index, all) => FONT_SLOTS.includes(name) && all.findIndex((other) => other.name === name) === index,
  );
  if (existing.length === 0) return insertChildBefore(rPr, AFTER_FONT_SLOTS, block);
  return existing.reduceRight((xml, slot, index) => replaceSpan(xml, slot, index === 0 ? block : ""), rPr);
}

/** Sets only the East Asian font of an `a:rPr`. Without a font, East Asian text inherits it again. */
export function patchEaSlot(rPr: string, family: string | undefined): string {
  if (!family) return removeChildren(rPr, ["a:ea"]);
  const slot = slotXml("a:ea", family);
  const existing = ownChild(rPr, ["a:ea"]);
  if (existing) return replaceSpan(rPr, existing, slot);
  return ownChild(rPr, ["a:latin"])
    ? insertChildAfter(rPr, ["a:latin"], slot)
    : insertChildBefore(rPr, ["a:cs", ...AFTER_FONT_SLOTS], slot);
}
