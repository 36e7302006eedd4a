/** Finds the tables that an edit has changed, and where their rows and columns were before. */
import { isDeepStrictEqual } from "node:util";
import {
  continuedLines,
  paragraphPlainText,
  type SlideElement,
  type SlideModel,
  type TableElement,
} from "../../../file/index.ts";
import type { RenderSlide, TableRenderNode } from "../../../render/index.ts";
import { earlierVersions } from "./fitting-texts.ts";

export interface ChangedTable {
  readonly table: TableElement;
  readonly before: TableElement;
}

/** The page of a changed table. */
export interface TablePage {
  readonly slide: SlideModel;
  readonly index: number;
  /** The deck's pages before the edit, without this one. */
  readonly others: readonly SlideModel[];
  /** Draws the slide, or another version of it. */
  readonly draw: (version?: SlideModel) => RenderSlide;
  readonly drawBefore: () => RenderSlide;
  /** Draws the slide as the edit left it. */
  readonly drawSent: () => RenderSlide;
  /** Whether the edit has added or placed an element. */
  readonly isSent: (element: SlideElement) => boolean;
}

/**
 * The tables of a slide that have changed, but weren't moved. A table that is written from right to left keeps its
 * right edge.
 */
export function changedTables({ elements }: SlideModel, previous: SlideModel): ChangedTable[] {
  const versionBefore = earlierVersions(previous.elements);
  return elements.flatMap((table) => {
    const before = table.type === "table" ? versionBefore(table) : undefined;
    if (table.type !== "table" || before?.type !== "table" || before === table) return [];
    const [now, old] = [table.transform.offset, before.transform.offset];
    const isInPlace = now.y === old.y && (now.x === old.x || now.x + now.cx === old.x + old.cx);
    return isInPlace ? { table, before } : [];
  });
}

export function tableNode({ nodes }: RenderSlide, { id }: TableElement): TableRenderNode | undefined {
  return nodes.find((node): node is TableRenderNode => node.type === "table" && node.sourceId === id);
}

/** The index of the old column for each present one. Undefined for new columns. */
export function columnSources({ table, before }: ChangedTable): (number | undefined)[] {
  return sourcesOf(columnTexts(before), columnTexts(table));
}

/** The index of the old row for each present one. Undefined for new rows. */
export function rowSources({ table, before }: ChangedTable): (number | undefined)[] {
  return sortedRows({ table, before }) ?? sourcesOf(before.rows.map(textOf), table.rows.map(textOf));
}

/** The index of the old row for each present one if the rows have only changed places. Their ranks may have stayed. */
export function sortedRows(changed: ChangedTable): number[] | undefined {
  const { table, before } = changed;
  const columns = [...table.colWidths.keys()].filter((col) => !ranksRows(changed, col));
  const textsOf = ({ rows }: TableElement) =>
    rows.map((row) => JSON.stringify(columns.map((col) => textOf([row[col]]))));
  const [old, now] = [textsOf(before), textsOf(table)];
  if (!isDeepStrictEqual(old.toSorted(), now.toSorted())) return undefined;
  const left = new Set([...old.keys()].filter((row) => old[row] !== now[row]));
  return now.map((text, row) => {
    if (old[row] === text) return row;
    const source = [...left].find((each) => old[each] === text) ?? row;
    left.delete(source);
    return source;
  });
}

/** Whether a column counts the rows from 1, and did so before. */
export function ranksRows({ table, before }: ChangedTable, col: number): boolean {
  const texts = cellTexts(table, col);
  const ranks = texts.flatMap((text) => /^\D*(\d+)\D*$/.exec(text)?.[1] ?? []);
  const isCounting = ranks.length > 1 && ranks.every((rank, at) => Number(rank) === at + 1);
  return isCounting && isDeepStrictEqual(texts, cellTexts(before, col));
}

function sourcesOf(old: readonly string[], now: readonly string[]): (number | undefined)[] {
  if (old.length === now.length) return [...now.keys()];
  return continuedLines(old, now).map(({ source, isAdded }) => (isAdded ? undefined : source));
}

const cellTexts = ({ rows }: TableElement, col: number) => rows.map((row) => textOf([row[col]]));

export function columnTexts({ rows, colWidths }: TableElement): string[] {
  return colWidths.map((_, col) => textOf(rows.map((row) => row[col])));
}

function textOf(cells: readonly (TableElement["rows"][number][number] | undefined)[]): string {
  return cells
    .map((cell) => cell?.text?.paragraphs.map(paragraphPlainText).join(" ") ?? "")
    .join(" ")
    .trim();
}
