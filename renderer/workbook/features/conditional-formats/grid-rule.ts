/** Converts conditional formats of the file to the grid's records. */
import { BooleanNumber, type IStyleBase } from "@univerjs/core";
import {
  CFNumberOperator,
  CFRuleType,
  CFSubRuleType,
  CFTextOperator,
  CFTimePeriodOperator,
  CFValueType,
  type IConditionalFormattingRuleConfig,
  IIconSetType,
  type IValueConfig,
} from "@univerjs/sheets-conditional-formatting";
import { isOneOf, sumOf } from "../../../../shared/index.ts";
import { type CellStyle, type ConditionalRule, cellCountOf } from "../../../../shared/workbook/index.ts";
import { toGridStyle } from "../../journal/index.ts";
import { cellValueRuleFormula, numericComparisonFormula, zeroSatisfies } from "./comparisons.ts";
import { isNumericText, type Threshold } from "./thresholds.ts";

const NUMBER_OPERATORS = Object.values(CFNumberOperator);
const TEXT_OPERATORS = Object.values(CFTextOperator);
const PERIODS = Object.values(CFTimePeriodOperator);
/** Icon sets whose icons the grid numbers from the lowest value up. All others are numbered from the highest down. */
const ASCENDING_ICON_SETS = ["4Rating", "5Rating"];

/**
 * The format for rules without one, whose purpose is to stop later rules. The grid ignores rules with an empty format.
 */
const NO_FORMAT: IStyleBase = { ol: { s: BooleanNumber.FALSE } };

function highlightStyle(style: CellStyle | undefined): IStyleBase {
  const borders = style && toGridStyle(style).bd;
  const format: IStyleBase = {
    ...(style?.bold && { bl: 1 }),
    ...(style?.italic && { it: 1 }),
    ...(style?.underline && { ul: { s: 1 } }),
    ...(style?.strikethrough && { st: { s: 1 } }),
    ...(style?.fontColor && { cl: { rgb: style.fontColor } }),
    ...(style?.fillColor && { bg: { rgb: style.fillColor } }),
    ...(borders && { bd: borders }),
  };
  return Object.keys(format).length > 0 ? format : NO_FORMAT;
}

const formulaForm = (value: string) => `=${value.replace(/^=/, "")}`;

function mapThreshold({ kind, value = "0" }: Threshold): IValueConfig {
  if (kind === "min" || kind === "autoMin") return { type: CFValueType.min };
  if (kind === "max" || kind === "autoMax") return { type: CFValueType.max };
  if (kind === "formula" || !isNumericText(value)) return { type: CFValueType.formula, value: formulaForm(value) };
  const type =
    kind === "percent" ? CFValueType.percent : kind === "percentile" ? CFValueType.percentile : CFValueType.num;
  return { type, value: Number(value) };
}

/**
 * The largest area for which comparisons become formulas. In larger ones, empty cells aren't formatted, since computing
 * a formula for each cell would take too long.
 */
const MAX_FORMULA_CELLS = 100_000;

function comparisonRule(
  { operator, formulas, ranges }: ConditionalRule,
  style: IStyleBase,
  cell: string,
): IConditionalFormattingRuleConfig | undefined {
  const highlight = { type: CFRuleType.highlightCell, style } as const;
  const [first, second = first] = formulas;
  const [, text] = /^"(.*)"$/s.exec(first ?? "") ?? [];
  if (text !== undefined && (operator === "equal" || operator === "notEqual"))
    return {
      ...highlight,
      subType: CFSubRuleType.text,
      operator: CFTextOperator[operator],
      value: text.replaceAll('""', '"'),
    };
  if (!isOneOf(operator, NUMBER_OPERATORS) || first === undefined || second === undefined) return undefined;
  const byFormula = (value: string | undefined) =>
    value === undefined ? undefined : ({ ...highlight, subType: CFSubRuleType.formula, value } as const);
  if (!isNumericText(first) || !isNumericText(second)) return byFormula(cellValueRuleFormula(operator, cell, formulas));
  const [a, b] = [Number(first), Number(second)];
  if (zeroSatisfies(operator, a, b) && sumOf(ranges.map(cellCountOf)) <= MAX_FORMULA_CELLS)
    return byFormula(numericComparisonFormula(operator, cell, a, b));
  const subType = CFSubRuleType.number;
  return operator === CFNumberOperator.between || operator === CFNumberOperator.notBetween
    ? { ...highlight, subType, operator, value: [a, b] }
    : { ...highlight, subType, operator, value: a };
}

function highlightRule(
  rule: ConditionalRule,
  style: IStyleBase,
  cell: string,
): IConditionalFormattingRuleConfig | undefined {
  const highlight = { type: CFRuleType.highlightCell, style } as const;
  const { ruleType, operator, formulas, text = "", rank = 10, bottom, percent, deviations } = rule;
  if (ruleType === "duplicateValues") return { ...highlight, subType: CFSubRuleType.duplicateValues };
  if (ruleType === "uniqueValues") return { ...highlight, subType: CFSubRuleType.uniqueValues };
  if (ruleType === "top10")
    return { ...highlight, subType: CFSubRuleType.rank, value: rank, isBottom: bottom, isPercent: percent };
  if (ruleType === "aboveAverage" && isOneOf(operator, NUMBER_OPERATORS)) {
    const sides = [
      CFNumberOperator.greaterThan,
      CFNumberOperator.greaterThanOrEqual,
      CFNumberOperator.lessThan,
      CFNumberOperator.lessThanOrEqual,
    ] as const;
    return isOneOf(operator, sides)
      ? { ...highlight, subType: CFSubRuleType.average, operator, ...(deviations && { deviations }) }
      : undefined;
  }
  if (ruleType === "timePeriod")
    return isOneOf(operator, PERIODS) ? { ...highlight, subType: CFSubRuleType.timePeriod, operator } : undefined;
  if (isOneOf(ruleType, TEXT_OPERATORS))
    return { ...highlight, subType: CFSubRuleType.text, operator: ruleType, value: text };
  if (ruleType === "cellIs") return comparisonRule(rule, style, cell);
  const [formula] = formulas;
  return formula === undefined
    ? undefined
    : { ...highlight, subType: CFSubRuleType.formula, value: formulaForm(formula) };
}

function iconRule({
  iconSetName = "",
  iconReverse,
  cfvos,
  showValue,
}: ConditionalRule): IConditionalFormattingRuleConfig | undefined {
  if (!isOneOf(iconSetName, Object.values(IIconSetType))) return undefined;
  const lastId = cfvos.length - 1;
  const ascends = ASCENDING_ICON_SETS.includes(iconSetName) !== iconReverse;
  // The file begins with the lowest icon, whose threshold has no effect.
  const config = cfvos.map((step, at) => ({
    iconType: iconSetName,
    iconId: String(ascends ? at : lastId - at),
    operator:
      at === 0
        ? CFNumberOperator.lessThanOrEqual
        : step.gte === false
          ? CFNumberOperator.greaterThan
          : CFNumberOperator.greaterThanOrEqual,
    value: at === 0 ? { type: CFValueType.num, value: Number.MAX_SAFE_INTEGER } : mapThreshold(step),
  }));
  return { type: CFRuleType.iconSet, isShowValue: showValue, config: config.reverse() };
}

/** The grid's record of a rule. `cell` is the first cell of the rule. Undefined for rules that the grid can't show. */
export function gridConditionalRule(
  rule: ConditionalRule,
  style: CellStyle | undefined,
  cell: string,
): IConditionalFormattingRuleConfig | undefined {
  const { ruleType, cfvos, colors, showValue, negativeColor, negativeSameAsPositive, gradient = true } = rule;
  const [min, max] = cfvos;
  switch (ruleType) {
    case "colorScale":
      return {
        type: CFRuleType.colorScale,
        config: cfvos.map((step, index) => ({ index, color: colors[index] ?? "#FFFFFF", value: mapThreshold(step) })),
      };
    case "dataBar": {
      const positiveColor = colors[0] ?? "#638EC6";
      return {
        type: CFRuleType.dataBar,
        isShowValue: showValue,
        config: {
          min: min ? mapThreshold(min) : { type: CFValueType.min },
          max: max ? mapThreshold(max) : { type: CFValueType.max },
          isGradient: gradient,
          positiveColor,
          nativeColor: negativeSameAsPositive ? positiveColor : (negativeColor ?? "#FF0000"),
        },
      };
    }
    case "iconSet":
      return iconRule(rule);
    default:
      return highlightRule(rule, highlightStyle(style), cell);
  }
}
