/** Computes a new pivot table from its source: the record that a save writes, and the cells that show it. */
import type { IBorderData } from "@univerjs/core";
import { sumOf } from "../../../shared/index.ts";
import { type CellScalar, compareTexts, PIVOT_LIMITS, type WorkbookPivotAdd } from "../../../shared/workbook/index.ts";
import { type CalcNode, evalCalcFormula, parseCalcFormula } from "./calculated-fields.ts";
import { applyValueFilter, matchesLabel } from "./filters.ts";
import { groupKeyOfValue } from "./groupings.ts";
import { PivotRefusal } from "./refusal.ts";
import { t } from "./texts.ts";

/** The fields and settings of a pivot table. Fields are given by their index in the source. */
export type PivotPlan = Pick<
  WorkbookPivotAdd,
  "rowFieldIndices" | "columnFieldIndices" | "pageFieldIndices" | "values" | "groupings" | "filters"
>;

/** The labels of the members that people have hidden, by field. */
export type HiddenMembers = ReadonlyMap<number, ReadonlySet<string>>;

export interface SourceCell {
  readonly value: CellScalar;
  /** The displayed text of the cell. It becomes the label if a number is a member. */
  readonly text: string;
  /** The date counted from 1900, if the workbook counts from 1904. */
  readonly serial?: number;
}

type SourceRow = readonly SourceCell[];
type Line = NonNullable<WorkbookPivotAdd["rowLines"]>[number];

interface Member {
  readonly label: string;
  readonly order: CellScalar;
}

interface Level {
  readonly field: number;
  /** All members, including hidden ones. */
  readonly members: readonly Member[];
  readonly hidden: ReadonlySet<number>;
  /** The index of the member for each source row. */
  readonly memberOf: readonly number[];
}

const EMPTY: SourceCell = { value: null, text: "" };
export const CAPTIONS = {
  sum: "求和项",
  count: "计数项",
  average: "平均值项",
  max: "最大值项",
  min: "最小值项",
} as const;
export const SHARE_FORMAT = "0.00%";

/**
 * Whether a number format was chosen by people. Values shown as a percentage get a percent format automatically, and
 * lose it when they are shown as plain values again.
 */
export function isOwnFormat(numFmt: string | undefined, showDataAs: string | undefined): numFmt is string {
  return Boolean(numFmt) && numFmt !== "General" && !(showDataAs && numFmt === SHARE_FORMAT);
}

const SUBTOTAL = "小计";
export const GRAND_TOTAL = "总计";
/** The label for records with an empty cell in the field. */
export const BLANK = "(空白)";

export interface PivotValue {
  readonly value: CellScalar;
  readonly numFmt?: string;
  readonly isBold?: boolean;
  /** The indentation of a label, which shows its level if several fields share a column. */
  readonly indent?: number;
  readonly borders?: IBorderData;
}

export interface ComputedPivot {
  /** The part of the record that is computed from the source. */
  readonly layout: Omit<
    WorkbookPivotAdd,
    "sheetId" | "sourceSheetId" | "sourceArea" | "location" | "name" | "fieldNames" | keyof PivotPlan
  >;
  readonly cells: readonly (readonly PivotValue[])[];
}

/** Whether a source row has any value. A source of whole columns includes the empty rows below the list. */
export const isFilled = (row: SourceRow): boolean => row.some(({ value }) => value !== null && value !== "");

function numericValues(rows: readonly SourceRow[], field: number): number[] {
  return rows.flatMap((row) => {
    const { value } = row[field] ?? EMPTY;
    if (value === null || value === "" || typeof value === "boolean") return [];
    const number = typeof value === "string" ? Number(value.trim() || Number.NaN) : value;
    return Number.isFinite(number) ? number : [];
  });
}

export function aggregateGroup(
  rows: readonly SourceRow[],
  { fieldIndex, agg }: Pick<PivotPlan["values"][number], "fieldIndex" | "agg">,
  formula?: { readonly tree: CalcNode; readonly headers: readonly string[] },
): number | null {
  if (formula)
    return evalCalcFormula(formula.tree, (name) => sumOf(numericValues(rows, formula.headers.indexOf(name))));
  if (agg === "count")
    return rows.filter((row) => {
      const { value } = row[fieldIndex] ?? EMPTY;
      return value !== null && value !== "";
    }).length;
  const values = numericValues(rows, fieldIndex);
  if (agg === "sum") return sumOf(values);
  if (values.length === 0) return null;
  if (agg === "average") return sumOf(values) / values.length;
  return values.reduce((best, value) => (agg === "max" ? Math.max(best, value) : Math.min(best, value)));
}

/** The order of members: numbers, texts, and empty ones last. */
export function compareMembers({ order: a }: Pick<Member, "order">, { order: b }: Pick<Member, "order">): number {
  const rank = (value: CellScalar) => (typeof value === "number" ? 0 : value === null || value === "" ? 2 : 1);
  if (rank(a) !== rank(b)) return rank(a) - rank(b);
  return typeof a === "number" && typeof b === "number" ? a - b : compareTexts(String(a), String(b));
}

/** The label of a member, cut to the length that files allow. */
const captionText = (text: string) => text.slice(0, PIVOT_LIMITS.caption);

function levelOf(
  field: number,
  rows: readonly SourceRow[],
  { groupings, filters }: PivotPlan,
  totalOf: TotalOf,
  leftOut: ReadonlySet<string> = new Set(),
): Level {
  const grouping = groupings?.find(({ fieldIndex }) => fieldIndex === field);
  const keyed = rows.map((row): Member => {
    const cell = row[field] ?? EMPTY;
    if (!grouping) return { label: captionText(cell.text), order: cell.value };
    const { label, sort } = groupKeyOfValue(grouping, (grouping.kind === "date" && cell.serial) || cell.value);
    return { label: captionText(label), order: sort ?? label };
  });
  // In files, labels that differ only in case are the same member.
  const keyOf = ({ label }: Member) => label.toLowerCase();
  const byLabel = new Map<string, Member>();
  for (const member of keyed) if (!byLabel.has(keyOf(member))) byLabel.set(keyOf(member), member);
  const members = [...byLabel.values()].sort(compareMembers);
  const indexes = new Map(members.map((member, at) => [keyOf(member), at]));
  const memberOf = keyed.map((member) => indexes.get(keyOf(member)) ?? 0);
  const filter = filters?.find((one) => one.field === field);
  let kept = new Set([...members.keys()].filter((at) => !leftOut.has(members[at]?.label ?? "")));
  if (filter?.kind === "label")
    kept = new Set([...kept].filter((at) => matchesLabel(filter, members[at]?.label ?? "")));
  if (filter?.kind === "value")
    kept = applyValueFilter(
      filter,
      [...kept].map((key) => ({
        key,
        total: totalOf(
          rows.filter((_, at) => memberOf[at] === key),
          filter.dataField,
        ),
      })),
    );
  return { field, members, hidden: new Set([...members.keys()].filter((at) => !kept.has(at))), memberOf };
}

type TotalOf = (rows: readonly SourceRow[], valueIndex: number) => number | null;

interface AxisLine {
  readonly line: Line;
  /** The source rows that belong to the line. */
  readonly rows: ReadonlySet<number>;
}

/**
 * The lines of an axis: the combinations of members that occur in the source, and a subtotal after each group. Members
 * in `always`, by level, appear in every group.
 */
function axisLines(
  levels: readonly Level[],
  rows: readonly number[],
  always: readonly (readonly number[])[] = [],
  prefix: readonly number[] = [],
): AxisLine[] {
  const [level, ...inner] = levels;
  if (!level) return [];
  const byMember = new Map<number, number[]>(always[prefix.length]?.map((member) => [member, []]));
  for (const row of rows) {
    const member = level.memberOf[row] ?? 0;
    const own = byMember.get(member);
    if (own) own.push(row);
    else byMember.set(member, [row]);
  }
  return [...byMember]
    .sort(([a], [b]) => a - b)
    .flatMap(([member, own]) => {
      const members = [...prefix, member];
      if (inner.length === 0) return [{ line: { t: "data" as const, members }, rows: new Set(own) }];
      return [
        ...axisLines(inner, own, always, members),
        { line: { t: "default" as const, members }, rows: new Set(own) },
      ];
    });
}

/** The row labels of all lines. Outer members are shown only in the first line of their group. */
function rowLabels(levels: readonly Level[], lines: readonly AxisLine[]): string[][] {
  let previous: readonly number[] = [];
  return lines.map(({ line: { t, members } }) => {
    const labels = levels.map((level, depth) => {
      const member = members[depth];
      if (member === undefined) return t === "default" && depth === members.length ? SUBTOTAL : "";
      const label = level.members[member]?.label || BLANK;
      const isRepeated =
        t === "data" &&
        depth < levels.length - 1 &&
        members.slice(0, depth + 1).every((one, at) => one === previous[at]);
      return isRepeated ? "" : label;
    });
    if (t === "data") previous = members;
    return labels;
  });
}

export function captionOf(
  headers: readonly string[],
  { agg, fieldIndex, calcName }: PivotPlan["values"][number],
): string {
  return `${CAPTIONS[agg]}:${calcName ?? headers[fieldIndex] ?? ""}`;
}

function headerRows(
  headers: readonly string[],
  plan: PivotPlan,
  columns: readonly Level[],
  lines: readonly AxisLine[],
): string[][] {
  const captions = plan.values.map((value) => captionOf(headers, value));
  const rowNames = plan.rowFieldIndices.map((field) => headers[field] ?? "");
  if (columns.length === 0) return [[...rowNames, ...captions]];
  const blank = rowNames.map(() => "");
  const isSingle = captions.length === 1;
  const first = [
    isSingle ? (captions[0] ?? "") : "",
    ...blank.slice(1),
    ...columns.map(({ field }) => headers[field] ?? ""),
  ];
  const levels = columns.map((_, depth) => {
    const members = lines.flatMap(({ line: { t, members: path } }, at) => {
      const member = path[depth];
      const before = lines[at - 1]?.line.members;
      const isRepeated =
        t === "data" && depth < columns.length - 1 && path.slice(0, depth + 1).every((one, i) => one === before?.[i]);
      const label =
        member === undefined
          ? depth === path.length
            ? SUBTOTAL
            : ""
          : columns[depth]?.members[member]?.label || BLANK;
      return captions.map((__, value) => (isRepeated || value > 0 ? "" : label));
    });
    return [...blank, ...members, ...captions.map((__, value) => (depth === 0 && value === 0 ? GRAND_TOTAL : ""))];
  });
  const last = isSingle ? [] : [[...rowNames, ...[...lines, undefined].flatMap(() => captions)]];
  const innermost = levels.at(-1);
  if (isSingle && innermost) levels[levels.length - 1] = [...rowNames, ...innermost.slice(rowNames.length)];
  return [first, ...levels, ...last];
}

function tooLarge(): PivotRefusal {
  return new PivotRefusal(
    "The pivot table would have more rows or columns than a file can hold — group or filter its fields.",
    t.tooLarge,
  );
}

function assertWithinLimits(rowLevels: readonly Level[], columnLevels: readonly Level[], columns: number): void {
  const isWithin = (levels: readonly Level[], max: number) => levels.every(({ members }) => members.length <= max);
  const { rowMembers, columnMembers, columnLines } = PIVOT_LIMITS;
  if (!isWithin(rowLevels, rowMembers) || !isWithin(columnLevels, columnMembers) || columns > columnLines)
    throw tooLarge();
}

/** Computes a pivot table. The first row of `source` has the headers. */
export function computePivot(
  source: readonly SourceRow[],
  plan: PivotPlan,
  leftOut: HiddenMembers = new Map(),
): ComputedPivot {
  const [headerCells = [], ...rows] = source;
  const headers = headerCells.map(({ text }) => captionText(text.trim()));
  const formulas = plan.values.map(({ formula }) =>
    formula === undefined ? undefined : { tree: parseCalcFormula(formula, headers), headers },
  );
  const totalOf: TotalOf = (group, at) => {
    const value = plan.values[at];
    return value ? aggregateGroup(group, value, formulas[at]) : null;
  };
  const levelsOf = (fields: readonly number[] = []) =>
    fields.map((field) => levelOf(field, rows, plan, totalOf, leftOut.get(field)));
  const [rowLevels, columnLevels] = [levelsOf(plan.rowFieldIndices), levelsOf(plan.columnFieldIndices)];
  const pageLevels = levelsOf(plan.pageFieldIndices?.filter((field) => leftOut.has(field)));
  const shown = [...rows.keys()].filter((row) =>
    [...rowLevels, ...columnLevels, ...pageLevels].every(({ hidden, memberOf }) => !hidden.has(memberOf[row] ?? 0)),
  );
  // All groups of columns show the same members, even if some have no data.
  const columnMembers = columnLevels.map(({ memberOf }) => [...new Set(shown.map((row) => memberOf[row] ?? 0))]);
  assertWithinLimits(
    [...rowLevels, ...pageLevels],
    columnLevels,
    columnMembers.reduce((lines, { length }) => lines * length, 1),
  );
  const [rowLines, columnLines] = [axisLines(rowLevels, shown), axisLines(columnLevels, shown, columnMembers)];
  if (rowLines.length > PIVOT_LIMITS.rowLines || columnLines.length > PIVOT_LIMITS.columnLines) throw tooLarge();
  const all = new Set(shown);

  const valueAt = (inRow: ReadonlySet<number>, inColumn: ReadonlySet<number>, at: number): number | null => {
    const [small, large] = inRow.size <= inColumn.size ? [inRow, inColumn] : [inColumn, inRow];
    const group = [...small].filter((row) => large.has(row)).flatMap((row) => [rows[row] ?? []]);
    // A combination without any records stays empty instead of showing 0.
    return group.some(isFilled) ? totalOf(group, at) : null;
  };
  const shareOf = (inRow: ReadonlySet<number>, inColumn: ReadonlySet<number>, at: number): number | null => {
    const value = valueAt(inRow, inColumn, at);
    const showDataAs = plan.values[at]?.showDataAs;
    if (value === null || !showDataAs) return value;
    const whole = valueAt(
      showDataAs === "percentOfRow" ? inRow : all,
      showDataAs === "percentOfCol" ? inColumn : all,
      at,
    );
    return whole ? value / whole : null;
  };
  const columnsOf = [...columnLines.map((line) => line.rows), all];
  const valuesOf = (inRow: ReadonlySet<number>, isBold: boolean) =>
    columnsOf.flatMap((inColumn) =>
      plan.values.map(({ numFmt, showDataAs }, at): PivotValue => {
        const format = numFmt ?? (showDataAs && SHARE_FORMAT);
        return {
          value: shareOf(inRow, inColumn, at),
          ...(format && { numFmt: format }),
          ...(isBold && { isBold }),
        };
      }),
    );

  const text = (value: string, isBold = false): PivotValue => ({ value: value || null, ...(isBold && { isBold }) });
  const labels = rowLabels(rowLevels, rowLines);
  const body = rowLines.map(({ line, rows: inRow }, at) => {
    const isTotal = line.t === "default";
    return [...(labels[at] ?? []).map((label) => text(label, isTotal)), ...valuesOf(inRow, isTotal)];
  });
  const grand = [...rowLevels.map((_, at) => text(at === 0 ? GRAND_TOTAL : "", true)), ...valuesOf(all, true)];
  const width = rowLevels.length + columnsOf.length * plan.values.length;
  const head = headerRows(headers, plan, columnLevels, columnLines).map((row) =>
    Array.from({ length: width }, (_, at) => text(row[at] ?? "", true)),
  );

  const itemsOf = (levels: readonly Level[]) => levels.map(({ members }) => members.map(({ label }) => label));
  const hiddenOf = (levels: readonly Level[]) => levels.map(({ hidden }) => [...hidden]);
  const hasHidden = (levels: readonly Level[]) => levels.some(({ hidden }) => hidden.size > 0);
  return {
    cells: [...head, ...body, grand],
    layout: {
      rowItems: itemsOf(rowLevels)[0] ?? [],
      rowLevelItems: itemsOf(rowLevels),
      rowLines: rowLines.map(({ line }) => line),
      ...(columnLevels.length > 0 && {
        columnItems: itemsOf(columnLevels)[0] ?? [],
        colLevelItems: itemsOf(columnLevels),
        colLines: columnLines.map(({ line }) => line),
      }),
      ...(hasHidden(rowLevels) && { rowHiddenItems: hiddenOf(rowLevels) }),
      ...(hasHidden(columnLevels) && { colHiddenItems: hiddenOf(columnLevels) }),
      ...(hasHidden(pageLevels) && {
        pageItems: pageLevels.map(({ field, members, hidden }) => ({
          field,
          items: members.map(({ label }) => label),
          hidden: [...hidden],
        })),
      }),
    },
  };
}
