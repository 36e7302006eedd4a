/** Writes paragraphs and their properties from the model. */

import { xmlTag } from "../../../../ooxml/index.ts";
import type { ParagraphModel, RunModel } from "../../model/index.ts";
import { opaqueColorXml } from "../paint/color.ts";
import { fromBulletSize, fromSpacingPercent, fromSpacingPoints, whole } from "../units.ts";
import { generateRunXml } from "./run-xml.ts";

/** The supported groups of children of `a:pPr`, in the schema's order. */
export const PPR_GROUPS = ["lnSpc", "spcBef", "spcAft", "bullet"] as const;
export type PPrGroup = (typeof PPR_GROUPS)[number];

const ALIGN_VALUES = { left: "l", center: "ctr", right: "r", justify: "just", distribute: "dist" };

export function alignValue({ align }: ParagraphModel): string | undefined {
  return align && ALIGN_VALUES[align];
}

function spacingXml(name: string, points: number | undefined, percent: number | undefined): string {
  if (points !== undefined) return xmlTag(name, {}, xmlTag("a:spcPts", { val: fromSpacingPoints(points) }));
  if (percent !== undefined) return xmlTag(name, {}, xmlTag("a:spcPct", { val: fromSpacingPercent(percent) }));
  return "";
}

function bulletXml({ bullet }: ParagraphModel): string {
  if (!bullet) return "";
  if (bullet.type === "none") return "<a:buNone/>";
  return [
    bullet.color ? opaqueColorXml("a:buClr", bullet.color) : bullet.color === "" ? "<a:buClrTx/>" : "",
    bullet.sizePct === undefined ? "" : xmlTag("a:buSzPct", { val: fromBulletSize(bullet.sizePct) }),
    bullet.font ? xmlTag("a:buFont", { typeface: bullet.font }) : bullet.font === "" ? "<a:buFontTx/>" : "",
    bullet.type === "number"
      ? xmlTag("a:buAutoNum", { type: bullet.numType ?? "arabicPeriod", startAt: whole(bullet.startAt) })
      : xmlTag("a:buChar", { char: bullet.char ?? "•" }),
  ].join("");
}

export function buildPPrGroup(paragraph: ParagraphModel, group: PPrGroup): string {
  switch (group) {
    case "lnSpc":
      return spacingXml("a:lnSpc", paragraph.lineExact, paragraph.lineHeight);
    case "spcBef":
      return spacingXml("a:spcBef", paragraph.spaceBefore, paragraph.spaceBeforePct);
    case "spcAft":
      return spacingXml("a:spcAft", paragraph.spaceAfter, paragraph.spaceAfterPct);
    case "bullet":
      return bulletXml(paragraph);
  }
}

/**
 * The XML of a paragraph's properties. A paragraph that was read only writes its own ones, and one from an edit writes
 * all.
 */
function pPrXml(paragraph: ParagraphModel): string {
  const { pPrExplicit } = paragraph;
  const states = (property: PPrGroup | "marL" | "indent" | "align") => !pPrExplicit || pPrExplicit[property];
  const attributes = {
    marL: states("marL") ? whole(paragraph.marL) : undefined,
    indent: states("indent") ? whole(paragraph.indent) : undefined,
    algn: states("align") ? alignValue(paragraph) : undefined,
    rtl: paragraph.rtl ? 1 : undefined,
    lvl: paragraph.level || undefined,
  };
  const groups = PPR_GROUPS.filter(states).map((group) => buildPPrGroup(paragraph, group));
  const pPr = xmlTag("a:pPr", attributes, groups.join(""));
  return pPr === "<a:pPr/>" ? "" : pPr;
}

export function paragraphXml(paragraph: ParagraphModel, writeRun: (run: RunModel) => string): string {
  return `<a:p>${pPrXml(paragraph)}${paragraph.runs.map(writeRun).join("")}</a:p>`;
}

export function generateParagraphXml(paragraph: ParagraphModel): string {
  return paragraphXml(paragraph, generateRunXml);
}
