/** Applies the conditional formats of a sheet to its cells. */
import { compact, minOf, unlessEmpty } from "../../../../../shared/index.ts";
import {
  areaContains,
  type CellArea,
  type CellScalar,
  type CellStyle,
  type ConditionalRule,
  type WorkbookCellRecord,
} from "../../../../../shared/workbook/index.ts";
import { offsetFormula } from "../../../../../xlsx-runtime/formulas/index.ts";
import type { Computing } from "../computing.ts";
import type { CellPicture } from "../looks.ts";
import { COMPARISONS, isBlank, isErrorValue } from "./comparing.ts";
import type { RangeValues } from "./range-values.ts";
import { dataBar, scaleColor, stepIcon } from "./scales.ts";
import { thresholdOf } from "./thresholds.ts";

type Cell = Pick<WorkbookCellRecord, "row" | "column" | "value">;

export interface Highlight {
  /** Only the properties that the rule sets. */
  readonly style?: Partial<CellStyle>;
  readonly fill?: string;
  readonly pictures?: readonly CellPicture[];
  readonly hidesText?: boolean;
}

type Effect = (cell: Cell) => Highlight | undefined;

interface RuledSheet {
  readonly id: string;
  readonly values: RangeValues;
  readonly dxfStyles: readonly CellStyle[];
  /** Undefined if formulas aren't computed. */
  readonly conditions: Computing | undefined;
}

interface PreparedRule {
  readonly rule: ConditionalRule;
  /** Computed when the first cell needs it. */
  effect?: Effect;
}

const STRETCH = 256;

const rulesWithin = (rules: readonly PreparedRule[], first: number, last: number) =>
  rules.filter(({ rule }) => rule.ranges.some(({ startRow, endRow }) => startRow <= last && endRow >= first));

export class ConditionalFormats {
  readonly #rules: readonly PreparedRule[];
  #row = -1;
  #ofRow: readonly PreparedRule[] = [];
  #stretch = -1;
  #ofStretch: readonly PreparedRule[] = [];

  constructor(
    rules: readonly ConditionalRule[],
    private readonly source: RuledSheet,
  ) {
    this.#rules = rules.map((rule) => ({ rule })).sort((a, b) => a.rule.priority - b.rule.priority);
  }

  get isEmpty(): boolean {
    return this.#rules.length === 0;
  }

  /** The areas of a row with conditional formats, whether or not the file has these cells. */
  areasOf(row: number): readonly CellArea[] {
    return this.#rulesOf(row).flatMap(({ rule }) =>
      rule.ranges.filter(({ startRow, endRow }) => row >= startRow && row <= endRow),
    );
  }

  /** Rules are first selected for a range of rows and then for the row, since a sheet may have thousands of them. */
  #rulesOf(row: number): readonly PreparedRule[] {
    if (row === this.#row) return this.#ofRow;
    this.#row = row;
    const start = row - (row % STRETCH);
    if (start !== this.#stretch) {
      this.#stretch = start;
      this.#ofStretch = rulesWithin(this.#rules, start, start + STRETCH - 1);
    }
    this.#ofRow = rulesWithin(this.#ofStretch, row, row);
    return this.#ofRow;
  }

  highlightOf(cell: Cell): Highlight | undefined {
    const { row, column } = cell;
    let found: Highlight | undefined;
    for (const prepared of this.#rulesOf(row)) {
      const { rule } = prepared;
      if (!rule.ranges.some((area) => areaContains(area, row, column))) continue;
      prepared.effect ??= effectOf(rule, this.source);
      const highlight = prepared.effect(cell);
      if (highlight) found = found ? joined(found, highlight) : highlight;
      if (highlight && rule.stopIfTrue) break;
    }
    return found;
  }
}

/** Properties of an earlier rule have priority. */
function joined(first: Highlight, next: Highlight): Highlight {
  return compact({
    style: { ...next.style, ...first.style },
    fill: first.fill ?? (first.style?.fillColor ? undefined : next.fill),
    pictures: [...(first.pictures ?? []), ...(next.pictures ?? [])],
    hidesText: first.hidesText || next.hidesText,
  });
}

function styleSetBy(dxf: CellStyle | undefined): Highlight {
  const { bold, italic, underline, strikethrough, ...rest } = dxf ?? ({} as Partial<CellStyle>);
  const style = unlessEmpty({
    fillColor: rest.fillColor,
    fontColor: rest.fontColor,
    numberFormat: rest.numberFormat,
    borderTop: rest.borderTop,
    borderRight: rest.borderRight,
    borderBottom: rest.borderBottom,
    borderLeft: rest.borderLeft,
    bold: bold || undefined,
    italic: italic || undefined,
    underline: underline || undefined,
    strikethrough: strikethrough || undefined,
  });
  return style ? { style } : {};
}

function effectOf(rule: ConditionalRule, source: RuledSheet): Effect {
  const { ruleType } = rule;
  if (ruleType === "colorScale" || ruleType === "dataBar" || ruleType === "iconSet") return scaleEffect(rule, source);
  const highlight = styleSetBy(source.dxfStyles[rule.dxfIndex ?? -1]);
  const holds = conditionOf(rule, source);
  return (cell) => (holds(cell) ? highlight : undefined);
}

const codeOf = (formula = "") => formula.trim().replace(/^=/, "");

/** The value of a formula that is only a number or a text. Undefined if it has to be computed. */
function constantOf(written: string): CellScalar | undefined {
  if (written === "") return null;
  if (!Number.isNaN(Number(written))) return Number(written);
  const [, text] = /^"((?:[^"]|"")*)"$/.exec(written) ?? [];
  return text?.replaceAll('""', '"');
}

/** Whether a rule has a formula that must be computed. */
export function isComputed({ ruleType, text, formulas, cfvos }: ConditionalRule): boolean {
  const isPlainTest = (TEXT_TESTS[ruleType] && text) || BLANK_TESTS[ruleType];
  const used = [...(isPlainTest ? [] : formulas), ...cfvos.map(({ value }) => value)];
  return used.some((formula) => constantOf(codeOf(formula)) === undefined);
}

/** The formula's value for a cell. The file has the formula for the first cell of the ranges. */
function formulaAt({ ranges }: ConditionalRule, { id, conditions }: RuledSheet) {
  const top = minOf(
    ranges.map(({ startRow }) => startRow),
    Number.POSITIVE_INFINITY,
  );
  const left = minOf(
    ranges.map(({ startColumn }) => startColumn),
    Number.POSITIVE_INFINITY,
  );
  return (formula: string | undefined, { row, column }: Pick<Cell, "row" | "column">): CellScalar => {
    const written = codeOf(formula);
    const constant = constantOf(written);
    if (constant !== undefined || !conditions || conditions.isOver) return constant ?? null;
    const copied = offsetFormula(`=${written}`, row - top, column - left);
    return conditions.valueOf(`${top} ${left} ${written}`, { sheetId: id, row, column, formula: copied });
  };
}

function scaleEffect(rule: ConditionalRule, source: RuledSheet): Effect {
  const sorted = source.values.numbers(rule.ranges);
  const first = { row: rule.ranges[0]?.startRow ?? 0, column: rule.ranges[0]?.startColumn ?? 0 };
  const valueAt = formulaAt(rule, source);
  const steps = rule.cfvos.map((step) => thresholdOf(step, sorted, (formula) => valueAt(formula, first)));
  const known = steps.filter((step) => step !== undefined);
  if (known.length < steps.length) return () => undefined;
  const hidesText = !rule.showValue || undefined;
  return ({ value }) => {
    if (typeof value !== "number") return undefined;
    if (rule.ruleType === "colorScale") return compact({ fill: scaleColor(rule, known, value) });
    const picture = (rule.ruleType === "dataBar" ? dataBar : stepIcon)(rule, known, value);
    return compact({ pictures: picture && [picture], hidesText });
  };
}

type Condition = (cell: Cell) => boolean;

/** Comparisons of texts, which ignore upper and lower case. */
const TEXT_TESTS: Readonly<Record<string, (value: string, sought: string) => boolean>> = {
  containsText: (value, sought) => value.includes(sought),
  notContainsText: (value, sought) => !value.includes(sought),
  beginsWith: (value, sought) => value.startsWith(sought),
  endsWith: (value, sought) => value.endsWith(sought),
};

const BLANK_TESTS: Readonly<Record<string, (value: CellScalar) => boolean>> = {
  containsBlanks: isBlank,
  notContainsBlanks: (value) => !isBlank(value),
  containsErrors: isErrorValue,
  notContainsErrors: (value) => !isErrorValue(value),
};

function conditionOf(rule: ConditionalRule, source: RuledSheet): Condition {
  const { ruleType, formulas, text } = rule;
  const valueAt = formulaAt(rule, source);
  const compare = COMPARISONS.get(rule.operator);
  if (ruleType === "cellIs")
    return (cell) => {
      const [first, second] = [valueAt(formulas[0], cell), valueAt(formulas[1], cell)];
      return first !== null && !isErrorValue(cell.value) && (compare?.(cell.value, first, second) ?? false);
    };
  const ofText = TEXT_TESTS[ruleType];
  if (ofText && text) return ({ value }) => ofText(String(value ?? "").toLowerCase(), text.toLowerCase());
  const ofBlank = BLANK_TESTS[ruleType];
  if (ofBlank) return ({ value }) => ofBlank(value);
  if (ruleType === "duplicateValues" || ruleType === "uniqueValues") return repetition(rule, source);
  if (ruleType === "top10") return ranking(rule, source);
  if (ruleType === "aboveAverage") {
    const limit = averageLimit(rule, source.values.numbers(rule.ranges));
    return ({ value }) => typeof value === "number" && (compare?.(value, limit, null) ?? false);
  }
  return (cell) => {
    const result = valueAt(formulas[0], cell);
    return typeof result === "number" ? result !== 0 : result === true;
  };
}

/** The average, or a limit some standard deviations above or below it. */
function averageLimit({ deviations = 0 }: ConditionalRule, numbers: Float64Array): number {
  const average = numbers.reduce((sum, value) => sum + value / numbers.length, 0);
  if (deviations === 0) return average;
  const squares = numbers.reduce((sum, value) => sum + (value - average) ** 2, 0);
  return average + deviations * Math.sqrt(squares / Math.max(numbers.length - 1, 1));
}

function repetition(rule: ConditionalRule, source: RuledSheet): Condition {
  const isRepeated = rule.ruleType === "duplicateValues";
  const keyOf = (value: CellScalar) => (typeof value === "string" ? value.toLowerCase() : value);
  const counts = new Map<CellScalar, number>();
  for (const value of source.values.all(rule.ranges)) counts.set(keyOf(value), (counts.get(keyOf(value)) ?? 0) + 1);
  return ({ value }) => value !== null && value !== "" && (counts.get(keyOf(value)) ?? 0) > 1 === isRepeated;
}

function ranking(rule: ConditionalRule, source: RuledSheet): Condition {
  const { rank = 10, percent, bottom } = rule;
  const numbers = source.values.numbers(rule.ranges);
  const count = Math.min(Math.max(1, percent ? Math.floor((numbers.length * rank) / 100) : rank), numbers.length);
  const last = numbers.at(bottom ? count - 1 : -count);
  return ({ value }) => typeof value === "number" && last !== undefined && (bottom ? value <= last : value >= last);
}
