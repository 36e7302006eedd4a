/**
 * Gives new columns of a table the format of columns with the same kind of content. Otherwise, a new column would have
 * the format of its neighbour, which may contain amounts while the new one contains names.
 */
import { getOrCreate, isRecord, sumOf } from "../../../shared/index.ts";
import { type OpenedPptx, paragraphPlainText, type TableCellModel, type TableElement } from "../../file/index.ts";
import { findElementByRef, type OpRecord, slideIndexOf, targetOf } from "../../ops/index.ts";

interface Column {
  /** The number of rows with headings. */
  readonly headings: number;
  /** The texts by row. */
  texts: string[];
  /** The cells before the edit. Undefined for a column that the edit inserts. */
  readonly cells?: readonly (TableCellModel | undefined)[];
  /** The ops that write into the column, if it was empty before. */
  readonly fillings: OpRecord[];
  /** All columns of the table at the time of the first of these ops. */
  columns?: readonly Column[];
}

type Align = "left" | "center" | "right";

/** The minimum similarity of columns with the same kind of content. */
const SAME_KIND = 0.5;
/** How much the similarity of two columns is reduced for each column between them. */
const DISTANCE = 0.01;
/** How much the similarity is reduced at most if the texts have different lengths. */
const LENGTH = 0.1;

/**
 * Adds the column whose format is copied to the ops that fill empty columns. If there is no similar column, the
 * alignment is added as well.
 */
export function withColumnLooks(ops: readonly OpRecord[], opened: OpenedPptx): readonly OpRecord[] {
  const tables = new Map<TableElement, Column[]>();
  for (const op of ops) {
    const table = tableOf(op, opened);
    if (!table) continue;
    follow(
      getOrCreate(tables, table, () => columnsOf(table)),
      op,
    );
  }
  const changed = new Map<OpRecord, OpRecord>();
  for (const column of [...tables.values()].flat()) {
    const looks = looksOf(column);
    for (const [at, op] of looks ? column.fillings.entries() : []) {
      const format = Number(op.row) < column.headings ? looks?.headingFormat : looks?.format;
      changed.set(op, { ...op, ...(at === 0 && { likeCol: looks?.like }), ...formatted(op, format) });
    }
  }
  return changed.size > 0 ? ops.map((op) => changed.get(op) ?? op) : ops;
}

function tableOf(op: OpRecord, opened: OpenedPptx): TableElement | undefined {
  if (op.op !== "tableStructure" && op.op !== "setTableCell") return undefined;
  const { slide, el } = targetOf(op);
  const page = opened.deck.slides[slideIndexOf(opened, slide) ?? -1];
  const table = page && typeof el === "string" ? findElementByRef(page, el) : undefined;
  return table?.type === "table" ? table : undefined;
}

function columnsOf({ rows, colWidths }: TableElement): Column[] {
  const headings = headingRowsOf(rows);
  return colWidths.map((_, col) => {
    const cells = rows.map((row) => row[col]);
    return { headings, cells, texts: cells.map(textOf), fillings: [] };
  });
}

/** The number of rows at the top with the first one's background. Without one of its own, it is a single row. */
function headingRowsOf(rows: TableElement["rows"]): number {
  const groundOf = (row: TableElement["rows"][number] | undefined) => JSON.stringify(row?.at(-1)?.fill);
  return Math.max(
    1,
    rows.findIndex((row) => groundOf(row) !== groundOf(rows[0])),
  );
}

function textOf(cell: TableCellModel | undefined): string {
  return cell?.text?.paragraphs.map(paragraphPlainText).join(" ").trim() ?? "";
}

/** Applies an op to the list of columns. */
function follow(columns: Column[], op: OpRecord): void {
  const [index, after] = [Number(op.index), op.before ? 0 : 1];
  if (op.kind === "insert-col")
    columns.splice(index + after, 0, {
      headings: columns[0]?.headings ?? 1,
      texts: columns[0]?.texts.map(() => "") ?? [],
      fillings: [],
    });
  if (op.kind === "delete-col") columns.splice(index, 1);
  for (const { texts } of columns) {
    if (op.kind === "insert-row") texts.splice(index + after, 0, "");
    if (op.kind === "delete-row") texts.splice(index, 1);
  }
  const column = columns[Number(op.col)];
  if (op.op !== "setTableCell" || !column) return;
  if (column.texts.every((text) => !text)) column.columns = [...columns];
  if (column.columns) column.fillings.push(op);
  column.texts[Number(op.row)] = sentText(op);
}

function sentText({ paragraphs }: OpRecord): string {
  const runs = (Array.isArray(paragraphs) ? paragraphs : []).flatMap((one) =>
    isRecord(one) && Array.isArray(one.runs) ? one.runs : [],
  );
  return runs.map((run) => (isRecord(run) ? String(run.text ?? "") : "")).join("");
}

interface Looks {
  /** The index of the column whose format is copied. */
  readonly like: number;
  /** The properties in which the new column differs from it. */
  readonly format?: { readonly align: Align; readonly bullet?: "none" };
  /** The properties in which the new column's heading differs. */
  readonly headingFormat?: Looks["format"];
}

function looksOf(column: Column): Looks | undefined {
  const others = (column.columns ?? []).filter(({ cells, columns: filled }) => cells && !filled);
  const looks = cellLooksOf(column, others);
  // If the headings aren't aligned like the cells below them, the new heading is aligned like the other headings.
  const followCells = others.every((other) => alignAt(other, other.headings - 1) === alignOf(other));
  return looks && { ...looks, headingFormat: followCells ? looks.format : undefined };
}

function cellLooksOf(column: Column, others: readonly Column[]): Looks | undefined {
  const columns = column.columns ?? [];
  const own = columns.indexOf(column);
  const labels = others[0] && columns[0] === others[0] && isSetOff(others[0], others.slice(1)) ? others[0] : undefined;
  const distance = (other: Column) => DISTANCE * Math.abs(columns.indexOf(other) - own);
  const [nearest] = others
    .filter((other) => other !== labels)
    .sort((a, b) => likeness(column, b) - distance(b) - likeness(column, a) + distance(a));
  if (!nearest) return undefined;
  const like = columns.indexOf(nearest);
  if (likeness(column, nearest) >= SAME_KIND) {
    const isList =
      hasPoints(nearest) && !column.fillings.some(({ paragraphs }) => Array.isArray(paragraphs) && paragraphs[1]);
    if (isList) return { like, format: { align: alignOf(nearest), bullet: "none" } };
    // If the column has several alignments, the usual one is used. The dash for a missing date, for example, may be
    // aligned like a number.
    return new Set(alignsOf(nearest)).size > 1 ? { like, format: { align: alignOf(nearest) } } : { like };
  }
  const [side, another] = new Set(others.filter((other) => other !== labels).map(alignOf));
  // If the numbers of other columns are on the left, the new ones are as well.
  const hasPeers = isFigures(column) && others.some(isFigures);
  if (!another && (side === "center" || hasPeers)) return { like };
  if (labels && likeness(column, labels) >= SAME_KIND) return { like, format: { align: alignOf(labels) } };
  return { like, format: { align: isFigures(column) ? "right" : "left" } };
}

function isFigures(column: Column): boolean {
  return kindsOf(column)
    .filter(Boolean)
    .every((kind) => kind !== "words");
}

/** Whether the first column has a format of its own, because it contains the names of the rows. */
function isSetOff(first: Column, others: readonly Column[]): boolean {
  const lookAt = (column: Column, row: number) => {
    const { fill, text } = column.cells?.[row] ?? {};
    const run = text?.paragraphs[0]?.runs[0];
    return JSON.stringify([fill, run?.bold ?? false, run?.color, alignAt(column, row)]);
  };
  const rows = [...first.texts.keys()].slice(first.headings).filter((row) => first.texts[row]);
  const own = rows.filter((row) =>
    others.every((other) => !other.texts[row] || lookAt(other, row) !== lookAt(first, row)),
  );
  return others.length > 0 && own.length > rows.length / 2;
}

function hasPoints({ cells = [] }: Column): boolean {
  return cells.some((cell) => cell?.text?.paragraphs.some(({ bullet }) => bullet && bullet.type !== "none"));
}

/** The most frequent alignment below the heading. */
function alignOf(column: Column): Align {
  const aligns = alignsOf(column);
  const countOf = (sought: Align) => aligns.filter((align) => align === sought).length;
  return (["left", "center", "right"] as const).reduce((most, align) =>
    countOf(align) > countOf(most) ? align : most,
  );
}

function alignsOf(column: Column): Align[] {
  return column.texts.flatMap((text, row) => (row >= column.headings && text ? alignAt(column, row) : []));
}

function alignAt({ cells = [] }: Column, row: number): Align {
  const align = cells[row]?.text?.paragraphs[0]?.align;
  return align === "center" || align === "right" ? align : "left";
}

/** Matches a number with a unit, or a date. */
const MEASURE = /^(?:(?:[^\p{L}\p{N}]*\p{N}\P{L}*\p{L}{1,4})+|\P{L}*\p{L}{1,4}\P{L}*\p{N})\P{L}*$/u;

type Kind = "words" | "figure" | "share" | "measure" | undefined;

/** The kind of content of each cell below the headings. */
function kindsOf({ texts, headings }: Column): Kind[] {
  return texts.slice(headings).map((text) => {
    if (!/[\p{L}\p{N}]/u.test(text)) return undefined;
    if (/\p{L}/u.test(text)) return MEASURE.test(text) ? "measure" : "words";
    return text.includes("%") ? "share" : "figure";
  });
}

/** The similarity of two columns from 0 to 1: the share of the rows in which they have the same kind of content. */
function likeness(column: Column, other: Column): number {
  const [kinds, others] = [kindsOf(column), kindsOf(other)];
  const rows = [...kinds.keys()].filter((row) => kinds[row] && others[row]);
  if (rows.length === 0) return 0;
  const alike = rows.map((row) => {
    if (kinds[row] === others[row]) return 1;
    return kinds[row] === "words" || others[row] === "words" ? 0 : SAME_KIND;
  });
  const lengthOf = ({ texts, headings }: Column) => sumOf(rows.map((row) => texts[row + headings]?.length ?? 0));
  return sumOf(alike) / rows.length - LENGTH * Math.min(1, Math.abs(Math.log(lengthOf(column) / lengthOf(other))));
}

function formatted({ paragraphs }: OpRecord, format: Looks["format"]) {
  if (!format || !Array.isArray(paragraphs)) return {};
  return { paragraphs: paragraphs.map((paragraph) => (isRecord(paragraph) ? { ...format, ...paragraph } : paragraph)) };
}
