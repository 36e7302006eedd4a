/** Writes rules that format the cells which meet a condition. */
import { type XmlAttributes, xmlTag } from "../../../../ooxml/index.ts";
import { on, textTag, words } from "../draft/markup.ts";
import { type GridRecord, refuseRule } from "./scales.ts";

type Test = (cell: string, text: string) => string;

const COMPARISONS = words("greaterThan greaterThanOrEqual lessThan lessThanOrEqual equal notEqual between notBetween");

/** The formulas for tests of texts. They are required, since other programs evaluate the formula and not the type. */
const TEXT_TESTS = new Map<string, Test>([
  ["containsText", (cell, text) => `NOT(ISERROR(SEARCH(${text},${cell})))`],
  ["notContainsText", (cell, text) => `ISERROR(SEARCH(${text},${cell}))`],
  ["beginsWith", (cell, text) => `LEFT(${cell},LEN(${text}))=${text}`],
  ["endsWith", (cell, text) => `RIGHT(${cell},LEN(${text}))=${text}`],
]);
const STATE_TESTS = new Map<string, Test>([
  ["containsBlanks", (cell) => `LEN(TRIM(${cell}))=0`],
  ["notContainsBlanks", (cell) => `LEN(TRIM(${cell}))>0`],
  ["containsErrors", (cell) => `ISERROR(${cell})`],
  ["notContainsErrors", (cell) => `NOT(ISERROR(${cell}))`],
]);

const day =
  (offset: number): Test =>
  (cell) =>
    `FLOOR(${cell},1)=TODAY()+${offset}`;
const week =
  (offset: number): Test =>
  (cell) =>
    `FLOOR(${cell},1)-WEEKDAY(${cell})=TODAY()-WEEKDAY(TODAY())+${offset * 7}`;
const month =
  (offset: number): Test =>
  (cell) =>
    `EOMONTH(${cell},0)=EOMONTH(TODAY(),${offset})`;
const PERIOD_TESTS = new Map<string, Test>([
  ["yesterday", day(-1)],
  ["today", day(0)],
  ["tomorrow", day(1)],
  ["last7Days", (cell) => `AND(TODAY()-FLOOR(${cell},1)<=6,FLOOR(${cell},1)<=TODAY())`],
  ["lastWeek", week(-1)],
  ["thisWeek", week(0)],
  ["nextWeek", week(1)],
  ["lastMonth", month(-1)],
  ["thisMonth", month(0)],
  ["nextMonth", month(1)],
]);

/** `cell` is the first cell of the rule, and `stored` converts a formula to the form for files. */
export function highlightRuleXml(
  rule: GridRecord,
  attributes: XmlAttributes,
  cell: string,
  stored: (formula: string) => string,
): string {
  const { subType, value } = rule;
  const operator = String(rule.operator);
  const quoted = `"${String(value ?? "").replaceAll('"', '""')}"`;
  const write = (own: XmlAttributes, ...formulas: string[]) =>
    xmlTag("cfRule", { ...own, ...attributes }, formulas.map((formula) => textTag("formula", formula)).join(""));
  const [textTest, stateTest, periodTest] = [TEXT_TESTS, STATE_TESTS, PERIOD_TESTS].map((tests) => tests.get(operator));
  if (subType === "duplicateValues" || subType === "uniqueValues") return write({ type: subType });
  if (subType === "formula" && typeof value === "string") return write({ type: "expression" }, stored(value));
  if (subType === "rank" && Number.isInteger(value))
    return write({ type: "top10", rank: Number(value), bottom: on(rule.isBottom), percent: on(rule.isPercent) });
  if (subType === "average" && /^(greater|less)Than/.test(operator))
    return write({
      type: "aboveAverage",
      aboveAverage: operator.startsWith("less") ? 0 : undefined,
      equalAverage: on(operator.endsWith("OrEqual")),
      stdDev: rule.deviations ? Math.abs(Number(rule.deviations)) : undefined,
    });
  if (subType === "timePeriod" && periodTest)
    return write({ type: "timePeriod", timePeriod: operator }, periodTest(cell, ""));
  if (subType === "text") {
    if (textTest)
      return write(
        { type: operator, operator: operator.replace("notContainsText", "notContains"), text: String(value ?? "") },
        textTest(cell, quoted),
      );
    if (stateTest) return write({ type: operator }, stateTest(cell, ""));
    if (operator === "equal" || operator === "notEqual") return write({ type: "cellIs", operator }, quoted);
  }
  const operands = [value].flat().map(Number);
  if (
    subType === "number" &&
    COMPARISONS.includes(operator) &&
    operands.length === (/between/i.test(operator) ? 2 : 1) &&
    operands.every(Number.isFinite)
  ) {
    return write({ type: "cellIs", operator }, ...operands.map(String));
  }
  return refuseRule("Unsupported conditional-format rule.");
}
