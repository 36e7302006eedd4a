/** Writes the numbers and bullets of lists into the text, with the indents that the lists give to their paragraphs. */
import { type XmlElement, xmlTag } from "../xml/index.ts";
import type { Label } from "./numbering.ts";
import type { WordFile } from "./word-file.ts";
import { CHANGES, changed, copyOf, styled, textXml } from "./written-elements.ts";

/** The character style of labels that were written into the text. */
export const LABEL_STYLE = "written-label";
/** Properties of the paragraph mark that don't apply to the label: underlines and changes of the mark itself. */
const NOT_OF_LABELS = new Set(["w:rStyle", "w:u", "w:vanish", "w:rPrChange", ...Object.keys(CHANGES)]);

export function writeLabel({ text, gap, level }: Label, properties: XmlElement | undefined): string {
  const mark = properties?.child("w:rPr");
  const isBullet = level.child("w:numFmt")?.attr("w:val") === "bullet";
  const look = [
    ...(mark?.children ?? []).filter(({ name }) => !NOT_OF_LABELS.has(name)),
    // The font is removed for bullets, since they were replaced by characters of ordinary fonts.
    ...(level.child("w:rPr")?.children ?? []).filter(({ name }) => !(isBullet && name === "w:rFonts")),
  ];
  const run = xmlTag(
    "w:r",
    {},
    styled(LABEL_STYLE, look.map(copyOf).join("")) +
      textXml(gap === "space" ? `${text} ` : text) +
      (gap === "tab" ? xmlTag("w:tab") : ""),
  );
  const change = mark?.children.find(({ name }) => CHANGES[name]);
  return change ? changed(change, run) : run;
}

const INDENTS = [
  ["w:left", "w:start"],
  ["w:right", "w:end"],
  ["w:firstLine", "w:hanging"],
];

/**
 * Adds the indents of a list. They have priority over the paragraph's base styles, but not over the style or properties
 * with which it belongs to the list.
 */
export function withIndents({ styles }: WordFile, properties: XmlElement | undefined, { level }: Label): string {
  const layers = styles.paragraphLayers(properties);
  const joins = layers.findIndex((layer) => layer.at("w:numPr", "w:numId"));
  const inForce = [...layers.slice(0, joins + 1), level.child("w:pPr"), ...layers.slice(joins + 1)];
  const indents: Record<string, string | undefined> = {};
  for (const names of INDENTS) {
    const layer = inForce.map((one) => one?.child("w:ind")).find((ind) => names.some((name) => ind?.attr(name)));
    for (const name of names) indents[name] = layer?.attr(name);
  }
  const others = (properties?.children ?? []).filter(({ name }) => name !== "w:ind");
  return xmlTag("w:pPr", {}, others.map(copyOf).join("") + xmlTag("w:ind", indents));
}
