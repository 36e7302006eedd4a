/**
 * What functions remember of long ranges during one calculation. Down a column, ranges as `$B$2:B2` hold the one before them
 * and a row more; the engine would read each from its first cell, and keep it.
 */
import type { Nullable } from "@univerjs/core";
import {
  ArrayValueObject,
  type BaseReferenceObject,
  type BaseValueObject,
  FORMULA_REF_TO_ARRAY_CACHE,
} from "@univerjs/engine-formula";

/** Below that, reading the cells again costs less than remembering them. */
const MIN_ROWS = 32;

export type Row = readonly Nullable<BaseValueObject>[];

export class RangeMemory<Known> {
  /** The engine empties its cache of ranges when values may have changed, and this entry goes with it. */
  #marker: unknown;
  readonly #known = new Map<string, Known>();

  constructor(
    private readonly name: string,
    private readonly create: () => Known,
  ) {}

  /** For all ranges with the same first row and columns. Absent for short ranges, and for whole columns. */
  of(range: BaseReferenceObject): { readonly known: Known; readonly rows: number } | undefined {
    const { startRow, endRow, startColumn, endColumn } = range.getRangePosition();
    const rows = endRow - startRow + 1;
    if (!range.isRange() || rows < MIN_ROWS || Number.isNaN(range.getRangeData().startRow)) return undefined;
    const marker = FORMULA_REF_TO_ARRAY_CACHE.get(this.name);
    if (!marker || marker !== this.#marker) {
      this.#known.clear();
      const fresh = emptyArray();
      FORMULA_REF_TO_ARRAY_CACHE.set(this.name, fresh);
      this.#marker = fresh;
    }
    const key = [range.getUnitId(), range.getSheetId(), startRow, startColumn, endColumn].join();
    const known = this.#known.get(key) ?? this.create();
    this.#known.set(key, known);
    return { known, rows };
  }
}

/** Without the first `skipped` rows. */
export function readRows(range: BaseReferenceObject, skipped: number): readonly Row[] {
  const area = range.getRangePosition();
  // Formulas that were filled from one another share its range, and each has an offset.
  const [own, offset] = [range.getRangeData(), range.getRefOffset()];
  range.setRangeData({ ...area, startRow: area.startRow + skipped });
  range.setRefOffset(0, 0);
  try {
    return range.toArrayValueObject(false).getArrayValue();
  } finally {
    range.setRangeData(own);
    range.setRefOffset(offset.x, offset.y);
  }
}

const emptyArray = () =>
  ArrayValueObject.create({
    calculateValueList: [],
    rowCount: 0,
    columnCount: 0,
    unitId: "",
    sheetId: "",
    row: 0,
    column: 0,
  });
