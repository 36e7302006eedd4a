/** Computes the cells that an operation changes, without access to the grid. */
import { type IDocumentData, isTextFormat } from "@univerjs/core";
import { escapeRegExp } from "../../../shared/index.ts";
import { type CellArea, cellAddress, type WorkbookOperationOf } from "../../../shared/workbook/index.ts";
import { offsetFormula } from "../../../xlsx-runtime/formulas/index.ts";
import type { FormulaOfCopy } from "../formulas/index.ts";
import { readText, replaceInParts, replaceInValue, richTextOf } from "../numbers/index.ts";
import { type AreaCells, type CellRecord, EMPTY_CELL, type PlacedRecord } from "../reading/index.ts";
import { formulaObjection } from "./formula-form.ts";
import { sizeOf } from "./range-checks.ts";

interface RepeatedCell extends PlacedRecord {
  readonly sourceRow: number;
  readonly sourceColumn: number;
}

const movedAlong: FormulaOfCopy = (formula, from, to) => offsetFormula(formula, to[0] - from[0], to[1] - from[1]);

/** Repeats the block at `from` as often as it fits into `to`. Relative references are adjusted. */
export function repeatBlock(
  from: CellArea,
  to: CellArea,
  isSameSheet: boolean,
  cellAt: (row: number, column: number) => CellRecord,
  formulaOfCopy = movedAlong,
): RepeatedCell[] {
  const { rows, columns } = sizeOf(from);
  const repeated: RepeatedCell[] = [];
  for (let row = to.startRow; row <= to.endRow; row++)
    for (let column = to.startColumn; column <= to.endColumn; column++) {
      const sourceRow = from.startRow + ((row - to.startRow) % rows);
      const sourceColumn = from.startColumn + ((column - to.startColumn) % columns);
      if (isSameSheet && row === sourceRow && column === sourceColumn) continue;
      const { value, formula } = cellAt(sourceRow, sourceColumn);
      const copy = formula && formulaOfCopy(formula, [sourceRow, sourceColumn], [row, column]);
      const cell = copy ? { value: null, formula: copy } : { value };
      repeated.push({ row, column, cell, sourceRow, sourceColumn });
    }
  return repeated;
}

type Replacement = Pick<WorkbookOperationOf<"find_replace">, "find" | "replace" | "matchCase" | "wholeCell">;

interface ReplacedCell extends PlacedRecord {
  /** The number format, if the cell's own doesn't suit the value. */
  readonly format?: string | undefined;
}

function patternOf({ find, matchCase, wholeCell }: Replacement): RegExp {
  const text = escapeRegExp(find);
  return new RegExp(wholeCell ? `^${text}$` : text, matchCase ? "g" : "gi");
}

/** Replaces text whose parts have formats of their own, which stay. Undefined if the text isn't found there. */
export function replaceRichText(parts: IDocumentData, replacement: Replacement): IDocumentData | undefined {
  const sought = richTextOf(parts).match(patternOf(replacement));
  return sought ? replaceInParts(parts, sought, replacement.replace) : undefined;
}

export function replaceText(
  cells: Pick<AreaCells, "entries" | "formatAt">,
  replacement: Replacement,
  date1904: boolean,
): ReplacedCell[] {
  const { replace } = replacement;
  const pattern = patternOf(replacement);
  // A function is passed, since replacement texts such as "$1" have to be used literally.
  const replaced = (before: string) => before.replace(pattern, () => replace);
  return cells.entries().flatMap(({ row, column, cell: { value, formula } }) => {
    if (formula !== undefined) {
      const after = replaced(formula);
      return after === formula ? [] : { row, column, cell: rewrittenCell(after, row, column) };
    }
    if (value === null) return [];
    const place = { format: cells.formatAt(row, column), date1904 };
    const content = replaceInValue<Pick<ReplacedCell, "cell" | "format">>(value, place, replaced, {
      put: (after) => ({ cell: { value: after } }),
      type(text, format = "General") {
        if (isTextFormat(format)) return { cell: { value: text } };
        if (text.startsWith("=")) return { cell: formulaObjection(text) ? { value: text } : asFormula(text) };
        const typed = readText(text, format, date1904);
        return { cell: { value: typed.value }, format: typed.pattern };
      },
    });
    return content ? { row, column, ...content } : [];
  });
}

/** Tells an agent how many cells a replacement has changed. */
export function describeReplaced({ find, range }: WorkbookOperationOf<"find_replace">, count: number): string {
  const cells = count === 0 ? "no cell" : count === 1 ? "1 cell" : `${count} cells`;
  return `Replacing "${find}" changed ${cells} in ${range}.`;
}

const asFormula = (formula: string): CellRecord => ({ value: null, formula });

/** The cell for a formula in which something was replaced. */
function rewrittenCell(text: string, row: number, column: number): CellRecord {
  if (!text.startsWith("=") || text.length === 1) return text === "" ? EMPTY_CELL : { value: text };
  const objection = formulaObjection(text);
  if (objection)
    throw new Error(`It would leave ${text} in ${cellAddress(row, column)}, which is no formula: ${objection}.`);
  return asFormula(text);
}

/** Replaces formulas by their results. */
export function formulasAsValues(cells: readonly PlacedRecord[]): PlacedRecord[] {
  return cells
    .filter(({ cell }) => cell.formula !== undefined)
    .map(({ row, column, cell }) => ({ row, column, cell: { value: cell.value } }));
}
