/** Converts a conditional format of an agent's plan to the grid's record. */
import type { FWorksheet } from "@univerjs/sheets/facade";
import { CFValueType, type IConditionFormattingRule } from "@univerjs/sheets-conditional-formatting";
import { type CellArea, type CfRule, parseArea, type WorkbookOperationOf } from "../../../../shared/workbook/index.ts";

type Builder = ReturnType<FWorksheet["newConditionalFormattingRule"]>;
type HighlightBuilder = ReturnType<Builder["whenCellEmpty"]>;
type Highlight = Exclude<CfRule, { kind: "colorScale" | "dataBar" }>;

const DATA_BAR = { positive: "#638EC6", negative: "#FF555A" } as const;

function numberCondition(rule: Builder, { operator, value, value2 = value }: Extract<Highlight, { kind: "number" }>) {
  switch (operator) {
    case "greaterThan":
      return rule.whenNumberGreaterThan(value);
    case "greaterThanOrEqual":
      return rule.whenNumberGreaterThanOrEqualTo(value);
    case "lessThan":
      return rule.whenNumberLessThan(value);
    case "lessThanOrEqual":
      return rule.whenNumberLessThanOrEqualTo(value);
    case "equal":
      return rule.whenNumberEqualTo(value);
    case "notEqual":
      return rule.whenNumberNotEqualTo(value);
    case "between":
      return rule.whenNumberBetween(value, value2);
    case "notBetween":
      return rule.whenNumberNotBetween(value, value2);
  }
}

function textCondition(rule: Builder, { operator, text }: Extract<Highlight, { kind: "text" }>) {
  switch (operator) {
    case "contains":
      return rule.whenTextContains(text);
    case "notContains":
      return rule.whenTextDoesNotContain(text);
    case "beginsWith":
      return rule.whenTextStartsWith(text);
    case "endsWith":
      return rule.whenTextEndsWith(text);
  }
}

function condition(rule: Builder, plan: Highlight): HighlightBuilder {
  switch (plan.kind) {
    case "number":
      return numberCondition(rule, plan);
    case "text":
      return textCondition(rule, plan);
    case "blank":
      return plan.blank ? rule.whenCellEmpty() : rule.whenCellNotEmpty();
    case "duplicate":
      return plan.unique ? rule.setUniqueValues() : rule.setDuplicateValues();
    case "top10":
      return rule.setRank({ isBottom: plan.bottom === true, isPercent: plan.percent === true, value: plan.rank });
    case "formula":
      return rule.whenFormulaSatisfied(plan.formula);
  }
}

function buildConditionalRule(sheet: FWorksheet, area: CellArea, plan: CfRule): IConditionFormattingRule {
  const rule = sheet.newConditionalFormattingRule();
  if (plan.kind === "colorScale") {
    const { minColor, midColor, maxColor } = plan;
    const stops = [
      { color: minColor, value: { type: CFValueType.min } },
      ...(midColor ? [{ color: midColor, value: { type: CFValueType.percentile, value: 50 } }] : []),
      { color: maxColor, value: { type: CFValueType.max } },
    ];
    return rule
      .setColorScale(stops.map((stop, index) => ({ index, ...stop })))
      .setRanges([area])
      .build();
  }
  if (plan.kind === "dataBar")
    return rule
      .setDataBar({
        min: { type: CFValueType.min },
        max: { type: CFValueType.max },
        positiveColor: plan.color ?? DATA_BAR.positive,
        nativeColor: DATA_BAR.negative,
        isShowValue: true,
      })
      .setRanges([area])
      .build();
  const { fillColor, fontColor, bold, italic } = plan.format;
  const highlight = condition(rule, plan).setRanges([area]);
  if (fillColor) highlight.setBackground(fillColor);
  if (fontColor) highlight.setFontColor(fontColor);
  if (bold) highlight.setBold(true);
  if (italic) highlight.setItalic(true);
  return highlight.build();
}

export function addConditionalFormatOp(
  sheet: FWorksheet,
  { range, rule }: WorkbookOperationOf<"add_conditional_format">,
): void {
  const area = parseArea(range);
  if (!area) throw new Error(`Cannot parse range: ${range}`);
  sheet.addConditionalFormattingRule(buildConditionalRule(sheet, area, rule));
}
