/** The cells of a calculation. New contents and results have priority over those of the file. */
import { CellValueType, type ICellData, type Nullable } from "@univerjs/core";
import { parseValue } from "numfmt";
import { getOrCreate } from "../../../shared/index.ts";
import {
  areaContains,
  type CellArea,
  type CellScalar,
  cellKey,
  type WorkbookFile,
  type WorkbookRecalcRequest,
  type WorkbookRecalcResult,
} from "../../../shared/workbook/index.ts";
import { shownText } from "../../file/portable.ts";
import { cellOf, type FormulaCell, type LoadedCells } from "./cells.ts";

type Place = Pick<FormulaCell, "sheetId" | "row" | "column">;
type Edit = WorkbookRecalcRequest["edits"][number];
type ShownCell = WorkbookRecalcResult["cells"][number];

const keyOf = ({ sheetId, row, column }: Place) => `${sheetId} ${cellKey(row, column)}`;

export class Overlay {
  /** The original cells of each sheet, by their positions. */
  readonly #covered = new Map<string, Map<number, Place & { readonly cell: Nullable<ICellData> }>>();
  /** The new contents by cell. */
  readonly #typed = new Map<string, string>();
  readonly #filled = new Set<string>();
  readonly #typedFormulas: FormulaCell[] = [];

  constructor(private readonly cells: LoadedCells) {}

  type(edit: Edit): void {
    const { sheetId, row, column, input } = edit;
    // Otherwise a later read of the file would restore the old cell.
    this.cells.load(sheetId, { startRow: row, endRow: row, startColumn: column, endColumn: column });
    const typed = typedInput(input);
    const formula = "formula" in typed ? typed.formula : undefined;
    this.set(edit, "value" in typed ? typed.value : null, formula);
    this.#typed.set(keyOf(edit), input.replace(/^'/, ""));
    if (formula !== undefined) this.#typedFormulas.push({ sheetId, row, column, formula, isOpen: true });
  }

  isTyped(cell: FormulaCell): boolean {
    return this.#typed.size > 0 && this.#typed.has(keyOf(cell));
  }

  set(place: Place, value: CellScalar, formula: string | undefined): void {
    const { sheetId, row, column } = place;
    const { cells } = this.cells.sheet(sheetId);
    const covered = getOrCreate(this.#covered, sheetId, () => new Map());
    const key = cellKey(row, column);
    if (!covered.has(key)) covered.set(key, { sheetId, row, column, cell: cells.getValue(row, column) });
    cells.setValue(row, column, cellOf(value, formula));
  }

  /** The area that a formula fills. */
  fill(
    { sheetId, formula, row, column }: FormulaCell,
    filled: CellArea,
    resultAt: (row: number, column: number) => CellScalar,
  ) {
    for (let y = filled.startRow; y <= filled.endRow; y++)
      for (let x = filled.startColumn; x <= filled.endColumn; x++) {
        const place = { sheetId, row: y, column: x };
        this.set(place, resultAt(y - row, x - column), y === row && x === column ? formula : undefined);
        this.#filled.add(keyOf(place));
      }
  }

  formulasIn(sheetId: string, area: CellArea): FormulaCell[] {
    const ofFile = this.cells.load(sheetId, area);
    if (this.#typed.size === 0) return ofFile;
    const isInArea = (cell: FormulaCell) => cell.sheetId === sheetId && areaContains(area, cell.row, cell.column);
    return [...ofFile.filter((cell) => !this.isTyped(cell)), ...this.#typedFormulas.filter(isInArea)];
  }

  /** The cells of an area that have or had a content. */
  show(sheetId: string, area: CellArea, file: WorkbookFile): ShownCell[] {
    const shown: ShownCell[] = [];
    for (let row = area.startRow; row <= area.endRow; row++)
      for (let column = area.startColumn; column <= area.endColumn; column++) {
        const cell = this.#show({ sheetId, row, column }, file);
        if (cell) shown.push(cell);
      }
    return shown;
  }

  /** The values that this calculation has given to cells. Only one cell of an array has its formula. */
  *values(): Generator<Place & { readonly value: CellScalar; readonly formula: string | undefined }> {
    for (const covered of this.#covered.values())
      for (const { sheetId, row, column } of covered.values()) {
        const cell = this.cells.sheet(sheetId).cells.getValue(row, column);
        yield { sheetId, row, column, value: scalarIn(cell), formula: cell?.f ?? undefined };
      }
  }

  /** The cells to which this calculation has given a new value. */
  showSet(file: WorkbookFile): ShownCell[] {
    const shown: ShownCell[] = [];
    for (const covered of this.#covered.values())
      for (const place of covered.values()) {
        const cell = this.#show(place, file);
        if (cell) shown.push(cell);
      }
    return shown;
  }

  #show({ sheetId, row, column }: Place, file: WorkbookFile): ShownCell | undefined {
    const { cells, styles } = this.cells.sheet(sheetId);
    const cell = cells.getValue(row, column);
    const key = this.#typed.size + this.#filled.size > 0 ? keyOf({ sheetId, row, column }) : "";
    const typed = this.#typed.get(key);
    if (!cell && typed === undefined) return undefined;
    const styleIndex = styles.get(cellKey(row, column)) ?? 0;
    const value = scalarIn(cell);
    const isFormula = typeof cell?.f === "string" || this.#filled.has(key);
    const hasFormat = file.styles[styleIndex]?.numberFormat !== undefined;
    const formatted = typed !== undefined && !isFormula && !hasFormat ? typed : shownText({ value, styleIndex }, file);
    return { sheetId, row, column, formatted, ...(typeof value === "number" && { number: value }), isFormula };
  }

  remove(): void {
    for (const [sheetId, covered] of this.#covered) {
      const { cells } = this.cells.sheet(sheetId);
      for (const { row, column, cell } of covered.values())
        if (cell) cells.setValue(row, column, cell);
        else cells.realDeleteValue(row, column);
    }
  }
}

function scalarIn(cell: Nullable<ICellData>): CellScalar {
  const value = cell?.v ?? null;
  return cell?.t === CellValueType.BOOLEAN ? value === 1 : value;
}

/** The content of a cell after this text was typed into it. */
function typedInput(input: string): { readonly formula: string } | { readonly value: CellScalar } {
  if (input.startsWith("=") && input.length > 1) return { formula: input };
  if (input.startsWith("'")) return { value: input.slice(1) };
  if (input === "") return { value: null };
  const parsed = parseValue(input);
  return { value: parsed ? parsed.value : input };
}
