import { getOrCreate } from "../index.ts";
import { areaContains, areasTouch } from "./addresses.ts";
import { type CellArea, FORMULA_MAX_ROW } from "./values.ts";

const ROWS = FORMULA_MAX_ROW + 1;

/**
 * Finds the areas that cover a cell. There may be as many areas as rows, and each cell may be looked up, so this is a
 * segment tree over the rows: block 1 is the whole sheet, blocks 2n and 2n + 1 are the halves of block n, and each area
 * is listed in the few blocks that it consists of. Areas keep the order in which they were added.
 */
export class AreasByRow<Area extends CellArea> {
  readonly #all: Area[];
  /** The indexes in `#all`, by block. */
  readonly #blocks = new Map<number, number[]>();
  #latest: { readonly row: number; readonly areas: readonly Area[] } | undefined;

  constructor(areas: Iterable<Area> = []) {
    this.#all = [...areas];
    for (const [place, area] of this.#all.entries()) this.#place(place, area);
  }

  get size(): number {
    return this.#all.length;
  }

  [Symbol.iterator](): Iterator<Area> {
    return this.#all.values();
  }

  add(area: Area): void {
    this.#place(this.#all.push(area) - 1, area);
    this.#latest = undefined;
  }

  covering(row: number): readonly Area[] {
    if (this.#latest?.row === row) return this.#latest.areas;
    const places: number[] = [];
    if (this.size > 0)
      for (let block = ROWS + row; block > 0; block >>= 1) places.push(...(this.#blocks.get(block) ?? []));
    const areas = places.sort((one, other) => one - other).flatMap((place) => this.#all[place] ?? []);
    this.#latest = { row, areas };
    return areas;
  }

  /** The last area that contains the cell. */
  at(row: number, column: number): Area | undefined {
    return this.covering(row).findLast((area) => areaContains(area, row, column));
  }

  touch(area: CellArea): boolean {
    if (area.endRow - area.startRow >= this.size) return this.#all.some((one) => areasTouch(one, area));
    for (let row = area.startRow; row <= area.endRow; row++)
      if (this.covering(row).some((one) => areasTouch(one, area))) return true;
    return false;
  }

  #place(place: number, { startRow, endRow }: Area): void {
    const put = (block: number) => getOrCreate(this.#blocks, block, () => []).push(place);
    for (let [first, end] = [ROWS + startRow, ROWS + endRow + 1]; first < end; first >>= 1, end >>= 1) {
      if (first % 2 === 1) put(first++);
      if (end % 2 === 1) put(--end);
    }
  }
}
