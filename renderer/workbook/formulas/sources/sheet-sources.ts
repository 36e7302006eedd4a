import type { ICellData, Nullable, ObjectMatrix } from "@univerjs/core";
import { areaContains, type CellScalar } from "../../../../shared/workbook/index.ts";
import { PartialCells } from "../../../../xlsx-runtime/functions/index.ts";
import { gridValue } from "../../grid/index.ts";
import { cellKey } from "../../journal/index.ts";
import { hostResults, type LazyWorkbook } from "../../view/index.ts";
import type { ColumnSpans } from "./column-spans.ts";
import type { FileValues } from "./file-values.ts";

interface Sources {
  readonly workbook: LazyWorkbook;
  readonly values: FileValues;
  /** The cells that were needed and are missing. */
  readonly missing: ColumnSpans;
}

/** The cells of a sheet for the engine: those in the grid, and the file's values for the rest. */
export class SheetSources extends PartialCells<ICellData> {
  readonly #sheetId: string;
  readonly #sources: Sources;
  readonly #computed: ReturnType<typeof hostResults>;

  constructor(grid: ObjectMatrix<ICellData>, sheetId: string, sources: Sources) {
    super(grid.getMatrix());
    this.#sheetId = sheetId;
    this.#sources = sources;
    this.#computed = hostResults(sources.workbook, sheetId);
  }

  override getValue(row: number, column: number): Nullable<ICellData> {
    const cell = super.getValue(row, column);
    if (cell && ((cell.v ?? null) !== null || cell.f || cell.si || cell.p)) return cell;
    const value = this.#valueInFile(row, column);
    return value === undefined ? cell : { ...cell, ...gridValue(value) };
  }

  /** The file's value for a cell. Undefined if the grid has the present one. */
  #valueInFile(row: number, column: number): CellScalar | undefined {
    const sheetId = this.#sheetId;
    const { workbook, values, missing } = this.#sources;
    const { loadedRanges, editJournal } = workbook;
    const inGrid = loadedRanges.get(sheetId);
    if (inGrid && areaContains(inGrid, row, column)) return undefined;
    const edits = editJournal.cells.get(sheetId);
    if (edits?.size && edits.get(cellKey(row, column))?.hasValue) return undefined;
    const result = this.#computed.size > 0 ? this.#computed.get(cellKey(row, column)) : undefined;
    if (result) return result.value ?? null;
    const value = values.at(sheetId, row, column);
    if (value === undefined) missing.add(sheetId, row, column);
    return value;
  }
}
