/** Paragraphs that continue a cell's text keep the XML of all that the edit left alone, theme colours and fonts for one. */
import { isDeepStrictEqual } from "node:util";
import type { ParagraphModel, PPrDirtyFlags, PPrExplicit, TextBodyModel } from "../../model/index.ts";
import { type ParagraphOrigin, paragraphsOf, patchEditedTextXml, patchElementPPr } from "../../patch/index.ts";

const NO_ORIGIN: ParagraphOrigin = { paragraph: -1, runs: [] };

/** By paragraph; absent for one that continues none of those in `text`, which is what the cell holds. */
export function continuedParagraphsXml(
  cellXml: string,
  text: TextBodyModel | undefined,
  paragraphs: ParagraphModel[],
  origins: readonly (ParagraphOrigin | undefined)[],
): (string | undefined)[] {
  if (!text || !origins.some(Boolean)) return [];
  const places = origins.map((origin) => origin ?? NO_ORIGIN);
  const sources = places.map(({ paragraph }) => text.paragraphs[paragraph]);
  const edited = { text: { ...text, paragraphs } };
  let xml = patchEditedTextXml(edited, cellXml, text.paragraphs, places);
  for (const [index, paragraph] of paragraphs.entries()) {
    const flags = changedProperties(sources[index] ?? paragraph, paragraph);
    if (Object.values(flags).includes(true))
      xml = patchElementPPr(edited, xml, { ...flags, paraIndices: [index] }) ?? xml;
  }
  return paragraphsOf(xml).map((paragraph, index) => sources[index] && paragraph);
}

/** A property counts when it has another value, or is now stated where it was inherited. */
function changedProperties(earlier: ParagraphModel, later: ParagraphModel): PPrDirtyFlags {
  const changed = (mark: keyof PPrExplicit, ...fields: (keyof ParagraphModel)[]) =>
    Boolean(later.pPrExplicit?.[mark] && !earlier.pPrExplicit?.[mark]) ||
    fields.some((field) => !isDeepStrictEqual(earlier[field], later[field]));
  return {
    align: changed("align", "align"),
    level: (earlier.level ?? 0) !== (later.level ?? 0),
    indents: changed("marL", "marL") || changed("indent", "indent"),
    lnSpc: changed("lnSpc", "lineHeight", "lineExact"),
    spcBef: changed("spcBef", "spaceBefore", "spaceBeforePct"),
    spcAft: changed("spcAft", "spaceAfter", "spaceAfterPct"),
    bullet: changed("bullet", "bullet"),
  };
}
