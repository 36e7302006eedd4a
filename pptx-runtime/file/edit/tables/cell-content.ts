/** Edits the content of a cell, and its vertical position there. */
import { isDeepStrictEqual } from "node:util";
import {
  findElements,
  innerXml,
  insertChildAfter,
  insertChildBefore,
  ownChild,
  ownChildrenXml,
  ownChildXml,
  replaceChildren,
  replaceElements,
  replaceInner,
  rewriteChildren,
  rootSpan,
  sliceSpan,
} from "../../../../ooxml/index.ts";
import { foldElement } from "../../document/index.ts";
import {
  DEFAULT_BODY_INSETS,
  type ParagraphModel,
  type PPrDirtyFlags,
  type PPrExplicit,
  paragraphPlainText,
  type SlideModel,
  type TextAnchor,
  type TextBodyModel,
  tableById,
} from "../../model/index.ts";
import {
  continuedLines,
  generateParagraphXml,
  type ParagraphOrigin,
  paragraphsOf,
  patchEditedTextXml,
  patchElementPPr,
  withRunFormat,
} from "../../patch/index.ts";
import { rewriteFirst } from "../rewrite.ts";
import { withTextAnchor } from "../shapes/text-frame.ts";
import { rewriteCell, storeTableXml } from "./cells.ts";

const NO_ORIGIN: ParagraphOrigin = { paragraph: -1, runs: [] };

const BARE_RUN_PROPERTIES = "<a:rPr/>";

/**
 * Replaces the text of a cell. Paragraphs with an origin are written over the XML of the one that they continue. Other
 * paragraphs get the format of the replaced text where they have none. Returns false for a covered cell.
 */
export function editTableCellText(
  slide: SlideModel,
  tableId: string,
  row: number,
  col: number,
  paragraphs: ParagraphModel[],
  origins: readonly (ParagraphOrigin | undefined)[] = [],
): boolean {
  const table = tableById(slide, tableId);
  const cell = table?.rows[row]?.[col];
  if (!table || !cell || cell.merged) return false;
  const xml = rewriteCell(table.anchor.originalXml, row, col, (cellXml) => {
    const continued = continuedParagraphsXml(cellXml, cell.text, paragraphs, origins);
    return rewriteFirst(cellXml, "a:txBody", (body) => withParagraphs(body, paragraphs, continued));
  });
  if (xml === null) return false;
  storeTableXml(slide, table, xml);
  cell.text = { insets: { ...DEFAULT_BODY_INSETS }, autofit: "none", wrap: true, ...cell.text, paragraphs };
  return true;
}

function withParagraphs(
  body: string,
  paragraphs: readonly ParagraphModel[],
  continued: readonly (string | undefined)[],
): string | null {
  const root = rootSpan(body);
  if (!root) return null;
  const origins = findElements(body, "a:p").flatMap((span) => (span.selfClosing ? [] : sliceSpan(body, span)));
  const replaced = origins.map((origin) => findElements(origin, "a:t").map((text) => innerXml(origin, text)));
  const places = continuedLines(
    replaced.map((texts) => texts.join("")),
    paragraphs.map(paragraphPlainText),
    { further: 0 },
  );
  // An empty cell keeps a run, so that text which is typed later gets the old format.
  const written = (paragraphs.length > 0 ? paragraphs : [{ runs: [{ text: "" }] }]).map(
    (paragraph, index) =>
      continued[index] ?? inheritCellFormat(generateParagraphXml(paragraph), origins[places[index]?.source ?? 0]),
  );
  const kept = (ownChildXml(body, ["a:bodyPr"]) ?? "<a:bodyPr/>") + (ownChildXml(body, ["a:lstStyle"]) ?? "");
  return replaceInner(body, root, kept + written.join(""));
}

/**
 * Adds the cell's old format. Letters keep all that the new text doesn't state, such as their size. A paragraph with any
 * properties of its own keeps only these.
 */
function inheritCellFormat(paragraph: string, origin: string | undefined): string {
  if (origin === undefined) return paragraph;
  const old = ownChildXml(origin, ["a:pPr"]) ?? "";
  const own = ownChild(paragraph, ["a:pPr"]);
  const complete = own
    ? rewriteChildren(paragraph, ["a:pPr"], (pPr) =>
        replaceChildren(pPr, ["a:defRPr"], old ? ownChildrenXml(old, ["a:defRPr"]) : [], ["a:extLst"]),
      )
    : insertChildAfter(paragraph, [], old);
  const formats = findElements(origin, "a:rPr")
    .map((span) => sliceSpan(origin, span))
    .filter((rPr) => rPr !== BARE_RUN_PROPERTIES);
  return replaceElements(complete, "a:rPr", (rPr, index) => {
    const format = formats[index] ?? formats[0];
    return format ? withRunFormat(format, rPr) : rPr;
  });
}

/** Sets the vertical position. Returns false for a covered cell. */
export function setTableCellAnchor(
  slide: SlideModel,
  tableId: string,
  row: number,
  col: number,
  anchor: TextAnchor,
): boolean {
  const table = tableById(slide, tableId);
  const cell = table?.rows[row]?.[col];
  if (!table || !cell || cell.merged) return false;
  const anchored = (cellXml: string) => {
    const complete = ownChild(cellXml, ["a:tcPr"]) ? cellXml : insertChildBefore(cellXml, ["a:extLst"], "<a:tcPr/>");
    return rewriteChildren(complete, ["a:tcPr"], (tcPr) => withTextAnchor(tcPr, anchor));
  };
  if (!foldElement(slide, table, (xml) => rewriteCell(xml, row, col, anchored))) return false;
  if (cell.text) cell.text.anchor = anchor;
  return true;
}

/**
 * The XML of paragraphs that continue those of the cell. Everything that the edit doesn't change is kept, such as theme
 * colours and fonts. Undefined for a paragraph that continues none of those in `text`, the cell's present content.
 */
function continuedParagraphsXml(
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

/** The properties that have changed. A property also counts if it has the same value, but was inherited before. */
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
