/** Collects fills, edits and results, all in final coordinates. They are written together with the rows. */
import { compact, getOrCreate, sumOf } from "../../../../shared/index.ts";
import {
  type CellScalar,
  cellCountOf,
  FORMULA_MAX_COLUMN,
  FORMULA_MAX_ROW,
  MAX_CELL_TEXT,
  MAX_SAVE_EDITS_TOTAL,
  type WorkbookCellEdit,
  type WorkbookSavePayload,
} from "../../../../shared/workbook/index.ts";
import {
  type Axis,
  type FormulaScope,
  indexAfter,
  invertShift,
  soundFormula,
  withoutSingleSigns,
} from "../../../formulas/index.ts";
import { rowPosition } from "../../package/index.ts";
import { formatsOf } from "../../reading/formats/styles.ts";
import { cellsOfRow, type StoredCell } from "../../reading/sheets/cells.ts";
import { formulaScopes } from "../../reading/sheets/formula-scopes.ts";
import { shownText } from "../../reading/shown-text.ts";
import { type Draft, type DraftSheet, incomingFormula, worksheetOf } from "../draft/draft.ts";
import { refuse } from "../draft/errors.ts";
import type { CellChange, CellContent } from "./row-changes.ts";

export function changeAt(sheet: DraftSheet, row: number, column: number): CellChange {
  if (row > FORMULA_MAX_ROW || column > FORMULA_MAX_COLUMN) refuse("A cell lies outside the sheet.");
  return sheet.cells.at(row, column);
}

/** The content that the save writes into a cell. Undefined if it writes none. */
export function newContent(sheet: DraftSheet, row: number, column: number): CellContent | undefined {
  return sheet.cells.get(row)?.get(column)?.content ?? sheet.fills.at(row, column);
}

/** The index in the original file of a row or column of the saved sheet. -1 if it was inserted. */
export function formerIndex({ shifts }: DraftSheet, axis: Axis, index: number): number {
  return indexAfter(shifts.map(invertShift).reverse(), axis, index) ?? -1;
}

/** The cell of the original file that moves to this place. */
export function storedCellAt(draft: Draft, sheet: DraftSheet, row: number, column: number): StoredCell | undefined {
  const [formerRow, formerColumn] = [formerIndex(sheet, "row", row), formerIndex(sheet, "column", column)];
  const span = sheet.xml.rows[rowPosition(sheet.xml, formerRow)];
  if (span?.row !== formerRow || formerColumn < 0) return undefined;
  const context = {
    strings: draft.opened.package.strings,
    decoded: [],
    palette: formatsOf(undefined, undefined).palette,
    date1904: false,
  };
  return cellsOfRow(sheet.xml.bytes, span, formerColumn, formerColumn, context)[0];
}

/** The value that a cell will have in the saved file. */
export function finalValue(draft: Draft, sheet: DraftSheet, row: number, column: number): CellScalar {
  return (newContent(sheet, row, column) ?? storedCellAt(draft, sheet, row, column))?.value ?? null;
}

/** What a cell will show in the saved file. */
export function finalText(draft: Draft, sheet: DraftSheet, row: number, column: number): string {
  const { styles, date1904 } = draft.opened.file;
  let format = styles[storedCellAt(draft, sheet, row, column)?.styleIndex ?? 0]?.numberFormat;
  for (const edit of sheet.cells.get(row)?.get(column)?.styles ?? [])
    format = edit ? (edit.numberFormat ?? format) : undefined;
  const value = finalValue(draft, sheet, row, column);
  return shownText({ value }, { styles: [compact({ numberFormat: format })], date1904 });
}

const scopesOfFiles = new WeakMap<object, ReturnType<typeof formulaScopes>>();

function scopeOn({ opened: { file } }: Draft, sheet: DraftSheet): FormulaScope {
  return getOrCreate(scopesOfFiles, file, () => formulaScopes(file.definedNames, file.sheets))(sheet.name);
}

/**
 * The content of an edit. An invalid formula is written as text, since other programs would call the whole file
 * damaged.
 */
function contentOf(draft: Draft, sheet: DraftSheet, edit: WorkbookCellEdit): CellContent {
  const { formula } = edit;
  // There may be millions of constants, so they aren't copied.
  if (!formula) return edit;
  const sound = soundFormula(formula);
  if (sound === undefined) return { value: formula };
  const { formula: unsigned, needsMark } = withoutSingleSigns(sound, scopeOn(draft, sheet), edit);
  const [stored, marked] = [incomingFormula(draft, unsigned), incomingFormula(draft, sound)];
  return { ...edit, formula: stored, ...(needsMark && { needsMark }), ...(stored !== marked && { marked }) };
}

export function gatherCellChanges(
  draft: Draft,
  { bulkConstantFills = [], edits, formulaValues }: WorkbookSavePayload,
  moreEdits: Iterable<WorkbookCellEdit>,
): void {
  const checkLength = (value: CellScalar) => {
    if (typeof value === "string" && value.length > MAX_CELL_TEXT)
      refuse(`A cell holds at most ${MAX_CELL_TEXT} characters.`);
    draft.resultsAreStale = true;
  };
  // Only fills with values count. Clearing changes existing cells, while a value adds a cell everywhere.
  if (sumOf(bulkConstantFills.map((fill) => (fill.value === null ? 0 : cellCountOf(fill)))) > MAX_SAVE_EDITS_TOTAL)
    refuse(`A save fills at most ${MAX_SAVE_EDITS_TOTAL} cells.`);
  for (const fill of bulkConstantFills) {
    checkLength(fill.value);
    worksheetOf(draft, fill.sheetId).fills.add(fill);
  }
  let last: DraftSheet | undefined;
  const gather = (edit: WorkbookCellEdit): void => {
    const { sheetId, row, column, writeValue, value, formula, rich, style, styleReset } = edit;
    const sheet = last?.id === sheetId ? last : worksheetOf(draft, sheetId);
    last = sheet;
    if (writeValue && styleReset && !formula && !rich && column <= FORMULA_MAX_COLUMN && row <= FORMULA_MAX_ROW) {
      checkLength(value);
      if (sheet.cells.addConstant(row, column, value, style)) return;
    }
    const change = changeAt(sheet, row, column);
    if (writeValue) {
      checkLength(value);
      change.content = contentOf(draft, sheet, edit);
    }
    if (styleReset) change.styles = [null];
    if (style) change.styles = [...(change.styles ?? []), style];
  };
  for (const edit of edits) gather(edit);
  for (const edit of moreEdits) gather(edit);
  for (const { sheetId, row, column, value, numberFormat, spill } of formulaValues) {
    const sheet = worksheetOf(draft, sheetId);
    const change = changeAt(sheet, row, column);
    change.result = value;
    if (spill) {
      change.spill = spill;
      sheet.hasSpills = true;
    }
    if (numberFormat) change.styles = [...(change.styles ?? []), { numberFormat }];
  }
}
