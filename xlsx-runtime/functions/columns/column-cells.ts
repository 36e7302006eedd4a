/**
 * An index of the values in a column. It is kept between calculations: the next one compares every cell with the index,
 * and updates only those that have changed.
 */
import { CellValueType, type ICellData, type Nullable } from "@univerjs/core";
import { ERROR_TYPE_SET } from "@univerjs/engine-formula";
import { firstIndex } from "../../../shared/index.ts";
import { compareTextValues } from "../../../shared/workbook/index.ts";
import { seenNumber } from "../../numbers/index.ts";
import { numberInCells } from "../numbers-in-texts.ts";
import { BLANK, ERROR, NUMBER, TEXT, TRUTH } from "./kinds.ts";
import { RowSpans, type Span } from "./row-spans.ts";
import { insertRow, type Rows, removeRow } from "./rows.ts";
import { RunningTotals } from "./running-totals.ts";

/** With more changes than this, building the index again takes less time than updating it. */
const FEW_CHANGES = 500;
const FIRST_ROOM = 64;

export interface CellSource {
  cellAt(row: number): Nullable<ICellData>;
  /** Reads cells whose value isn't simply `v`, such as numbers with the Text format. */
  valueOf(cell: ICellData): string | number | boolean | null;
  isPlainNumber(cell: ICellData): boolean;
}

export interface Condition {
  /** All rows that meet the condition, if these are known. */
  readonly rows?: Rows;
  isMet(row: number): boolean;
}

export class ColumnCells {
  #length = 0;
  #kinds = new Uint8Array(FIRST_ROOM);
  /**
   * The values by row: numbers, truth values as 0 or 1, and for texts and errors their index in the list of distinct
   * texts.
   */
  #values = new Float64Array(FIRST_ROOM);
  readonly #texts: (string | undefined)[] = Array.from({ length: FIRST_ROOM });
  readonly #places = new Map<string, number>();
  readonly #differentTexts: string[] = [];
  #textOrder: TextOrder | undefined;
  /**
   * The rows compared in this calculation. They need no second comparison, since cells that a formula reads are final.
   */
  #compared = new RowSpans();
  #rowsByNumber: Map<number, number[]> | undefined;
  #rowsByText: number[][] | undefined;
  #numberRows: number[] | undefined;
  #rowsByNumberInText: Map<number, number[]> | undefined;
  /** Results that functions have computed from the values. They are discarded when a value changes. */
  readonly findings = new Map<string, number>();
  readonly conditions = new Map<string, Condition>();
  /** The sorted numbers of ranges. */
  readonly sorted = new Map<string, Float64Array>();
  readonly #totals = new RunningTotals();

  /** The row after the last one that was ever compared. */
  get length(): number {
    return this.#length;
  }

  beginCalculation(): void {
    this.#compared = new RowSpans();
  }

  isCompared(rows: Span): boolean {
    return this.#compared.has(rows);
  }

  compare(source: CellSource, rows: Span): void {
    this.#length = Math.max(this.#length, rows.end);
    let changes = 0;
    for (const { from, end } of this.#compared.add(rows))
      for (let row = from; row < end; row++)
        if (this.#compareCell(source, row) && ++changes === FEW_CHANGES) this.#forgetPlaces();
    if (changes > 0) this.#forgetFindings();
  }

  kindAt(row: number): number {
    return this.#kinds[row] ?? BLANK;
  }

  numberAt(row: number): number {
    return this.#values[row] ?? 0;
  }

  /** The sum of the numbers in these rows. Undefined if it can't be taken from the running totals. */
  totalOf(from: number, end: number): number | undefined {
    return this.#totals.between(this, from, end);
  }

  /** The text or error of a row in lower case. */
  textAt(row: number): string {
    return this.#differentTexts[this.numberAt(row)] ?? "";
  }

  /** The index that `numberAt` returns for a text, regardless of case. Undefined if the column never had this text. */
  placeOfText(text: string): number | undefined {
    return this.#places.get(text.toLowerCase());
  }

  rowsOfNumber(number: number): Rows {
    this.#rowsByNumber ??= this.#collectNumbers();
    return this.#rowsByNumber.get(seenNumber(number)) ?? [];
  }

  rowsOfNumbers(): Rows {
    if (!this.#numberRows) {
      this.#numberRows = [];
      for (let row = 0; row < this.#kinds.length; row++) if (this.#kinds[row] === NUMBER) this.#numberRows.push(row);
    }
    return this.#numberRows;
  }

  rowsOfText(text: string): Rows {
    const place = this.placeOfText(text);
    return (place !== undefined && this.#textRows()[place]) || [];
  }

  /** The rows with a text that can be read as this number. */
  rowsOfNumberInText(number: number): Rows {
    if (!this.#rowsByNumberInText) {
      this.#rowsByNumberInText = new Map();
      const rows = this.#textRows();
      this.#differentTexts.forEach((text, place) => {
        const value = numberInText(text);
        const found = rows[place];
        if (value === undefined || !found?.length) return;
        const seen = seenNumber(value);
        const others = this.#rowsByNumberInText?.get(seen) ?? [];
        this.#rowsByNumberInText?.set(
          seen,
          [...others, ...found].sort((a, b) => a - b),
        );
      });
    }
    return this.#rowsByNumberInText.get(seenNumber(number)) ?? [];
  }

  /**
   * Compares the text of a row with the given one. Many formulas may ask for a place among the same texts, so these are
   * put in order only once.
   */
  orderAgainst(text: string): (row: number) => number {
    if (this.#textOrder?.texts.length !== this.#differentTexts.length) this.#textOrder = inOrder(this.#differentTexts);
    const { texts, ranks } = this.#textOrder;
    const place = firstIndex(texts.length, (index) => compareTextValues(texts[index] ?? "", text) >= 0);
    const isKnown = texts[place] === text.toLowerCase();
    return (row) => {
      const rank = ranks[this.numberAt(row)] ?? 0;
      return rank < place ? -1 : rank === place && isKnown ? 0 : 1;
    };
  }

  rowsOfTexts(isMeant: (text: string) => boolean): Rows {
    const lists = this.#textRows().filter(
      (rows, place) => rows.length > 0 && isMeant(this.#differentTexts[place] ?? ""),
    );
    return lists.length === 1 ? (lists[0] ?? []) : lists.flat().sort((a, b) => a - b);
  }

  #textRows(): number[][] {
    if (!this.#rowsByText) {
      const rows = this.#differentTexts.map((): number[] => []);
      for (let row = 0; row < this.#kinds.length; row++)
        if (this.#kinds[row] === TEXT) rows[this.numberAt(row)]?.push(row);
      this.#rowsByText = rows;
    }
    return this.#rowsByText;
  }

  #collectNumbers(): Map<number, number[]> {
    const found = new Map<number, number[]>();
    for (let row = 0; row < this.#kinds.length; row++) {
      if (this.#kinds[row] !== NUMBER) continue;
      const number = seenNumber(this.numberAt(row));
      const rows = found.get(number);
      if (rows) rows.push(row);
      else found.set(number, [row]);
    }
    return found;
  }

  #compareCell(source: CellSource, row: number): boolean {
    const cell = source.cellAt(row);
    if (!cell) return this.kindAt(row) !== BLANK && this.#change(row, BLANK, 0);
    const { v, t, p } = cell;
    if (typeof v === "number" && t === CellValueType.NUMBER && !p && source.isPlainNumber(cell))
      return (this.#kinds[row] !== NUMBER || this.#values[row] !== v) && this.#change(row, NUMBER, v);
    const isText = typeof v === "string" && v !== "" && t === CellValueType.STRING && !p;
    const value = isText ? v : source.valueOf(cell);
    if (typeof value === "string") {
      if (this.#texts[row] === value) return false;
      return this.#change(row, ERROR_TYPES.has(value) ? ERROR : TEXT, this.#placeFor(value), value);
    }
    const [kind, number] = value === null ? [BLANK, 0] : [typeof value === "number" ? NUMBER : TRUTH, Number(value)];
    return (this.kindAt(row) !== kind || this.numberAt(row) !== number) && this.#change(row, kind, number);
  }

  #change(row: number, kind: number, value: number, text?: string): true {
    this.#makeRoom(row + 1);
    const before = this.#kinds[row];
    if (before === NUMBER) removeRow(this.#rowsByNumber?.get(seenNumber(this.numberAt(row))), row);
    if (before === TEXT) removeRow(this.#rowsByText?.[this.numberAt(row)], row);
    if (before !== kind) this.#numberRows = undefined;
    if (before === TEXT || kind === TEXT) this.#rowsByNumberInText = undefined;
    this.#kinds[row] = kind;
    this.#values[row] = value;
    this.#texts[row] = text;
    this.#totals.forgetFrom(row);
    if (kind === NUMBER && this.#rowsByNumber) {
      const number = seenNumber(value);
      const rows = this.#rowsByNumber.get(number);
      if (rows) insertRow(rows, row);
      else this.#rowsByNumber.set(number, [row]);
    }
    if (kind === TEXT && this.#rowsByText) {
      const rows = this.#rowsByText[value] ?? [];
      this.#rowsByText[value] = rows;
      insertRow(rows, row);
    }
    return true;
  }

  #placeFor(text: string): number {
    const key = text.toLowerCase();
    const place = this.#places.get(key) ?? this.#differentTexts.push(key) - 1;
    this.#places.set(key, place);
    return place;
  }

  #forgetFindings(): void {
    this.findings.clear();
    this.conditions.clear();
    this.sorted.clear();
  }

  #forgetPlaces(): void {
    this.#rowsByNumber = undefined;
    this.#rowsByText = undefined;
  }

  #makeRoom(rows: number): void {
    if (rows <= this.#kinds.length) return;
    const size = Math.max(rows, this.#kinds.length * 2);
    const [kinds, values] = [new Uint8Array(size), new Float64Array(size)];
    kinds.set(this.#kinds);
    values.set(this.#values);
    [this.#kinds, this.#values] = [kinds, values];
    while (this.#texts.length < size) this.#texts.push(undefined);
  }
}

interface TextOrder {
  readonly texts: readonly string[];
  /** For the index of each text, its place in this order. */
  readonly ranks: Uint32Array;
}

function inOrder(texts: readonly string[]): TextOrder {
  const order = texts.map((text, place) => ({ text, place })).sort((a, b) => compareTextValues(a.text, b.text));
  const ranks = new Uint32Array(texts.length);
  order.forEach(({ place }, rank) => {
    ranks[place] = rank;
  });
  return { texts: order.map(({ text }) => text), ranks };
}

const ERROR_TYPES: ReadonlySet<string> = ERROR_TYPE_SET;
/** Matches texts that may be numbers. The engine's full check is slow, and most texts aren't numbers. */
const MAY_BE_NUMBER = /^\s*[-+(]?\s*(?:[\d.$¥￥€£]|(?:jan|feb|mar|apr|may|jun|jul|aug|sep|oct|nov|dec)[a-z]*[- ]\d)/i;

export function numberInText(text: string): number | undefined {
  if (!MAY_BE_NUMBER.test(text)) return undefined;
  return numberInCells(text);
}
