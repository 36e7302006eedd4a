/** Computes the content of a cell after a replacement. */
import { CellValueType, type ICellData, isFormulaString, type Nullable, type Worksheet } from "@univerjs/core";
import type { FindModel } from "@univerjs/find-replace";
import { formulaFault } from "../../../../xlsx-runtime/formulas/index.ts";
import { toast } from "../../../ui-kit/index.ts";
import { formulaFaultText } from "../../formulas/index.ts";
import { type GridRuntime, gridValue, wrapMethod } from "../../grid/index.ts";
import { replaceInParts, replaceInValue, richTextOf } from "../../numbers/index.ts";
import type { ViewContext } from "../../view/index.ts";
import { contentOf } from "../clipboard/carried-cells.ts";
import { typedTexts } from "../clipboard/typed-texts.ts";
import { type CellMatch, finderOf, matchedTexts, type Question, replacedText } from "./matching.ts";
import { cellsWithFormulaText } from "./shared-formulas.ts";

type ReadTyped = ReturnType<typeof typedTexts>;

interface CellToReplace {
  readonly inGrid: Nullable<ICellData>;
  /** The number format of the cell. */
  readonly format: string | undefined;
  readonly date1904: boolean;
}

/**
 * The cell after the replacement. Undefined if there is nothing to replace, or if the result would be an invalid
 * formula. Such a cell is passed to `keep` and stays as it is.
 */
export function replacedCell(
  match: CellMatch,
  cell: CellToReplace,
  query: Question,
  replacement: string,
  read: ReadTyped,
  keep: (formula: string) => void,
): ICellData | undefined {
  const { inGrid, format } = cell;
  const find = finderOf(query);
  const emptied = { p: null, si: null, f: null, v: null, t: null };
  const type = (text: string): ICellData => {
    const typed = read(text, format);
    return { ...typed.cell, ...(typed.pattern && { s: { n: { pattern: typed.pattern } } }) };
  };
  if (!match.isFormula && inGrid?.p?.body) {
    const p = replaceInParts(inGrid.p, matchedTexts(richTextOf(inGrid.p), find), replacement);
    const left = type(richTextOf(p));
    // If "95 s" loses its unit, it becomes a number, which can't have formatted parts.
    return left.t === CellValueType.NUMBER ? { ...emptied, ...left } : { p };
  }
  const replaced = (text: string) => replacedText(text, find, replacement);
  if (match.isFormula) {
    const formula = replaced(match.matchedText ?? inGrid?.f ?? "");
    if (!isFormulaString(formula)) return { ...emptied, ...type(formula) };
    if (!formulaFault(formula)) return { ...emptied, f: formula };
    keep(formula);
    return undefined;
  }
  const given = match.rawValue ?? (inGrid ? contentOf(inGrid) : null);
  if (given === null) return undefined;
  const content = replaceInValue(given, cell, replaced, {
    put: (value) => (value === null ? {} : gridValue(value)),
    type,
  });
  return { ...emptied, ...(content ?? gridValue(given)) };
}

/** Says why formulas have stayed as they were. */
export function explainKeptFormulas(kept: readonly string[]): void {
  const reason = kept[0] && formulaFaultText(kept[0]);
  if (reason) toast(reason, { tone: "warning" });
}

interface GridFindModel {
  _getReplacedCellData(
    match: CellMatch,
    sheet: Worksheet,
    inFormulas: boolean,
    findString: string,
    replacement: string,
  ): ICellData;
}

/**
 * Enters replaced contents like typed ones. The grid's own method would write each of them as a text, and would still
 * treat it as a formula if it no longer is one.
 */
export function enterReplacedTexts(
  model: FindModel,
  runtime: GridRuntime,
  view: Pick<ViewContext, "lazyWorkbookRef">,
  query: Question,
): void {
  const read = typedTexts(view);
  let kept: string[] = [];
  wrapMethod(
    model as unknown as GridFindModel,
    "_getReplacedCellData",
    () => (match, sheet, _inFormulas, _findString, replacement) => {
      const { startRow: row, startColumn: column } = match.range.range;
      const cell = {
        inGrid: cellsWithFormulaText(runtime, sheet)(row, column),
        format: sheet.getComposedCellStyle(row, column).n?.pattern,
        date1904: view.lazyWorkbookRef.current?.file.date1904 === true,
      };
      // An undefined result would clear the cell.
      return replacedCell(match, cell, query, replacement, read, (formula) => kept.push(formula)) ?? {};
    },
  );
  wrapMethod(model, "replace", (replace) => async (replacement) => {
    kept = [];
    const done = await replace(replacement);
    explainKeptFormulas(kept);
    return done && kept.length === 0;
  });
  wrapMethod(model, "replaceAll", (replaceAll) => async (replacement) => {
    kept = [];
    const { success, failure } = await replaceAll(replacement);
    explainKeptFormulas(kept);
    // The grid counts skipped cells as replaced, unless the whole change was refused.
    const uncounted = Math.min(success, kept.length);
    return { success: success - uncounted, failure: failure + uncounted };
  });
}
