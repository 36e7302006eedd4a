import type { CellScalar, WorkbookStyleEdit } from "../../../shared/workbook/index.ts";
import { type CellKey, cellKey, type JournalCell, placeOfKey } from "./edit-journal.ts";

let latest = 0;

/** The number of rows in a block. It is small enough that copying a strip takes no noticeable time. */
const ROWS_A_BLOCK = 256;

/** The cells of one column within a block of rows, by their index in the block. */
interface Strip {
  /** The edits that may change the strip in place. Others share it, and have to copy it first. */
  readonly owner: object;
  /** The records of cells. Completely replaced cells, of which there can be millions, only have their value here. */
  readonly cells: (JournalCell | CellScalar | undefined)[];
  /** The formats of completely replaced cells. */
  readonly styles: (WorkbookStyleEdit | undefined)[];
}

/** A block of rows, with its strips by column. */
interface Block {
  readonly owner: object;
  readonly strips: Map<number, Strip>;
}

const blockOf = (row: number) => Math.floor(row / ROWS_A_BLOCK);

const isWhole = ({ hasValue, styleReset, formula, rich }: JournalCell) =>
  hasValue && styleReset === true && formula === undefined && rich === undefined;

function cellIn({ cells, styles }: Strip, at: number, row: number, column: number): JournalCell | undefined {
  const held = cells[at];
  if (held === undefined || (typeof held === "object" && held !== null)) return held;
  const style = styles[at];
  return style
    ? { row, column, hasValue: true, value: held, style, styleReset: true }
    : { row, column, hasValue: true, value: held, styleReset: true };
}

/** Whether two strips have the same record at an index. Records are compared by identity. */
const isSameIn = (one: Strip, other: Strip, at: number) =>
  one.cells[at] === other.cells[at] && one.styles[at] === other.styles[at];

const inOrder = <Value>(map: ReadonlyMap<number, Value>) => [...map].sort(([one], [other]) => one - other);

/**
 * The changed cells of a sheet, in the order of rows. As there can be millions, they are stored by columns. `revision`
 * tells whether anything has changed, and copies share everything that neither of them has changed since (copy on
 * write).
 */
export class CellEdits implements Map<CellKey, JournalCell> {
  /** A number that is different after each change, and unique among all edits. */
  revision = ++latest;
  readonly [Symbol.toStringTag] = "CellEdits";
  #blocks = new Map<number, Block>();
  #owner = {};
  /** Replaced when cells have moved. After that, equal records in the same place may belong to different cells. */
  #places = {};
  #size = 0;
  #recent: { readonly at: number; readonly column: number; readonly strip: Strip } | undefined;

  constructor(cells: Iterable<readonly [CellKey, JournalCell]> = []) {
    if (cells instanceof CellEdits) this.restore(cells);
    else for (const [, cell] of cells) this.put(cell);
  }

  get size(): number {
    return this.#size;
  }

  at(row: number, column: number): JournalCell | undefined {
    const strip = this.#blocks.get(blockOf(row))?.strips.get(column);
    return strip && cellIn(strip, row % ROWS_A_BLOCK, row, column);
  }

  put(cell: JournalCell): void {
    if (isWhole(cell)) this.take(cell.row, cell.column, cell.value, cell.style);
    else this.#hold(cell.row, cell.column, cell);
  }

  /** Replaces a cell completely. */
  take(row: number, column: number, value: CellScalar, style?: WorkbookStyleEdit): void {
    this.#hold(row, column, value, style);
  }

  /** Takes over a cell from other edits. */
  adopt(edits: CellEdits, row: number, column: number): void {
    const strip = edits.#blocks.get(blockOf(row))?.strips.get(column);
    this.#hold(row, column, strip?.cells[row % ROWS_A_BLOCK], strip?.styles[row % ROWS_A_BLOCK]);
  }

  get(key: CellKey): JournalCell | undefined {
    const { row, column } = placeOfKey(key);
    return this.at(row, column);
  }

  has(key: CellKey): boolean {
    return this.get(key) !== undefined;
  }

  set(_key: CellKey, cell: JournalCell): this {
    this.put(cell);
    return this;
  }

  delete(key: CellKey): boolean {
    const before = this.get(key);
    if (before) this.#hold(before.row, before.column, undefined);
    return before !== undefined;
  }

  clear(): void {
    this.restore(new CellEdits());
  }

  /** Takes over all cells from other edits. */
  restore(edits: CellEdits): void {
    this.revision = ++latest;
    this.#blocks = new Map(edits.#blocks);
    this.#places = edits.#places;
    this.#size = edits.#size;
    // The original and the copy share their strips from now on, so neither may change them in place.
    this.#owner = {};
    edits.#owner = {};
  }

  equals(others: CellEdits): boolean {
    if (this.#size !== others.#size) return false;
    for (const [at, column, strip] of this.#strips()) {
      const other = others.#blocks.get(at)?.strips.get(column);
      if (other === strip) continue;
      if (strip.cells.some((held, place) => held !== undefined && !(other && isSameIn(strip, other, place))))
        return false;
    }
    return true;
  }

  /** Moves each cell as given by `move`, or removes it if that returns undefined. Returns false if nothing changes. */
  move(move: (cell: JournalCell) => JournalCell | undefined): boolean {
    const moved = new CellEdits();
    let isSame = true;
    for (const cell of this.values()) {
      const after = move(cell);
      isSame &&= after === cell;
      if (after) moved.put(after);
    }
    if (!isSame) this.restore(moved);
    return !isSame;
  }

  /** Removes the cells that are the same in the written edits. */
  drop(written: CellEdits): void {
    this.revision = ++latest;
    const hasMoved = this.#places !== written.#places;
    for (const [at, column, strip] of [...this.#strips()]) {
      const other = written.#blocks.get(at)?.strips.get(column);
      if (!other) continue;
      if (other === strip) {
        this.#ownBlock(at).strips.delete(column);
        this.#recent = undefined;
        this.#size -= strip.cells.filter((held) => held !== undefined).length;
        continue;
      }
      for (const [place, held] of strip.cells.entries()) {
        if (held === undefined || !isSameIn(strip, other, place)) continue;
        const isRecord = typeof held === "object" && held !== null;
        if (isRecord || !hasMoved) this.#hold(at * ROWS_A_BLOCK + place, column, undefined);
      }
    }
  }

  *values(): MapIterator<JournalCell> {
    for (const [at, { strips }] of inOrder(this.#blocks)) {
      const columns = inOrder(strips);
      const rows = Math.max(...columns.map(([, { cells }]) => cells.length));
      for (let place = 0; place < rows; place++)
        for (const [column, strip] of columns) {
          const cell = cellIn(strip, place, at * ROWS_A_BLOCK + place, column);
          if (cell) yield cell;
        }
    }
  }

  /** The records of cells that were not completely replaced. */
  *records(): Generator<JournalCell> {
    for (const [, , { cells }] of this.#strips())
      for (const held of cells) if (typeof held === "object" && held !== null) yield held;
  }

  *entries(): MapIterator<[CellKey, JournalCell]> {
    for (const cell of this.values()) yield [cellKey(cell.row, cell.column), cell];
  }

  *keys(): MapIterator<CellKey> {
    for (const { row, column } of this.values()) yield cellKey(row, column);
  }

  [Symbol.iterator](): MapIterator<[CellKey, JournalCell]> {
    return this.entries();
  }

  forEach(act: (cell: JournalCell, key: CellKey, edits: Map<CellKey, JournalCell>) => void): void {
    for (const [key, cell] of this) act(cell, key, this);
  }

  *#strips(): Generator<readonly [block: number, column: number, strip: Strip]> {
    for (const [at, { strips }] of this.#blocks) for (const [column, strip] of strips) yield [at, column, strip];
  }

  #hold(row: number, column: number, held: Strip["cells"][number], style?: WorkbookStyleEdit): void {
    this.revision = ++latest;
    const { cells, styles } = this.#ownStrip(blockOf(row), column);
    const place = row % ROWS_A_BLOCK;
    if (cells[place] === undefined) this.#size++;
    if (held === undefined) this.#size--;
    cells[place] = held;
    if (style || place in styles) styles[place] = style;
  }

  #ownBlock(at: number): Block {
    const known = this.#blocks.get(at);
    if (known?.owner === this.#owner) return known;
    const block = { owner: this.#owner, strips: new Map(known?.strips) };
    this.#blocks.set(at, block);
    return block;
  }

  #ownStrip(at: number, column: number): Strip {
    // The strip of the previous cell is remembered, since mostly the same one is needed again.
    const recent = this.#recent;
    if (recent?.at === at && recent.column === column && recent.strip.owner === this.#owner) return recent.strip;
    const strip = this.#findOwnStrip(at, column);
    this.#recent = { at, column, strip };
    return strip;
  }

  #findOwnStrip(at: number, column: number): Strip {
    const { owner, strips } = this.#ownBlock(at);
    const known = strips.get(column);
    if (known?.owner === owner) return known;
    const strip = { owner, cells: [...(known?.cells ?? [])], styles: [...(known?.styles ?? [])] };
    strips.set(column, strip);
    return strip;
  }
}
