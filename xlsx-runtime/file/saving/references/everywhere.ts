/** Rewrites formulas in every part of a workbook that can contain them. */
import { decodeCharRefs, escapeXmlText } from "../../../../ooxml/index.ts";
import { type CellPosition, parseArea } from "../../../../shared/workbook/index.ts";
import type { Draft, DraftSheet, FormulaRewrite } from "../draft/draft.ts";
import type { XmlNode } from "../draft/node.ts";

const CONTROL_FORMULAS = ["fmlaLink", "fmlaRange", "fmlaGroup", "fmlaTxbx"];

const isDeleted = (source: XmlNode) => source.child("f")?.text.endsWith("#REF!") === true;

/** Rewrites the formulas of a sheet. `ofCells` is applied later to those in cells, and can combine several rewrites. */
export function rewriteSheetFormulas(
  { parts }: Draft,
  sheet: DraftSheet,
  rewrite: FormulaRewrite,
  ofCells = rewrite,
): void {
  if (sheet.rewrites.at(-1) !== ofCells) sheet.rewrites.push(ofCells);
  const inText = (nodes: XmlNode[], cell?: CellPosition) => {
    for (const node of nodes) if (node.children.length === 0) node.text = rewrite(node.text, { sheet, ...cell });
  };
  const inAttribute = (nodes: XmlNode[], name: string) => {
    for (const node of nodes) {
      const formula = node.attr(name);
      if (formula) node.set({ [name]: rewrite(formula, { sheet }) });
    }
  };
  const linked = (from: string, ...kinds: string[]) => kinds.flatMap((kind) => parts.linked(from, kind));
  inText(sheet.frame.find("formula", "formula1", "formula2", "f"));
  inAttribute(sheet.frame.find("cfvo"), "val");
  inAttribute(
    sheet.frame.find("hyperlink").filter(({ linkIds }) => linkIds.length === 0),
    "location",
  );
  for (const path of linked(sheet.path, "table")) {
    const table = parts.tree(path);
    const area = parseArea(table.attr("ref"));
    const cell = area && { row: area.startRow, column: area.startColumn };
    inText(table.find("calculatedColumnFormula", "totalsRowFormula"), cell);
  }
  for (const control of linked(sheet.path, "ctrlProp"))
    for (const name of CONTROL_FORMULAS) inAttribute([parts.tree(control)], name);
  for (const drawing of linked(sheet.path, "drawing")) {
    inAttribute(parts.tree(drawing).find("sp"), "textlink");
    for (const path of linked(drawing, "chart", "chartEx")) {
      const chart = parts.tree(path);
      const values = chart.find("val", "yVal").flatMap(({ children }) => children);
      const kept = values.filter((source) => !isDeleted(source));
      inText(chart.find("f", "sqref"));
      // Without the cells, the cached points are dropped, or other programs would still draw them.
      for (const source of kept) if (isDeleted(source)) source.drop("numCache", "strCache");
    }
  }
  for (const path of linked(sheet.path, "vmlDrawing")) {
    const before = parts.text(path);
    const after = before.replace(/(?<=<\w+:Fmla(?:Link|Range)>)[^<]+/g, (formula) =>
      escapeXmlText(rewrite(decodeCharRefs(formula), { sheet })),
    );
    if (after !== before) parts.write(path, after);
  }
}

export function rewriteAllFormulas(draft: Draft, rewrite: FormulaRewrite, ofCells = rewrite, ofNames = rewrite): void {
  for (const sheet of draft.sheets) rewriteSheetFormulas(draft, sheet, rewrite, ofCells);
  for (const name of draft.book.find("definedName")) {
    // Print titles and the like are never seen from a cell, even where a program wrote them without "$".
    const follow = name.attr("name")?.startsWith("_xlnm.") ? rewrite : ofNames;
    name.text = follow(name.text, { sheet: draft.sheets[name.int("localSheetId") ?? -1] });
  }
}

/** The elements that name the sources of pivot caches within this workbook. */
export function pivotSources({ parts, bookPath }: Draft): XmlNode[] {
  return parts
    .linked(bookPath, "pivotCacheDefinition")
    .flatMap((path) => parts.tree(path).child("cacheSource")?.find("worksheetSource", "rangeSet") ?? [])
    .filter(({ linkIds }) => linkIds.length === 0);
}
