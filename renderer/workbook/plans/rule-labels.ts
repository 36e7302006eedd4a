import type { CfRule, DvRule } from "../../../shared/workbook/index.ts";

export function describeConditionalRule(rule: CfRule): string {
  switch (rule.kind) {
    case "number":
      return `${rule.operator} ${rule.value}${rule.value2 === undefined ? "" : ` and ${rule.value2}`}`;
    case "text":
      return `${rule.operator} "${rule.text}"`;
    case "blank":
      return rule.blank ? "is empty" : "is not empty";
    case "duplicate":
      return rule.unique ? "unique values" : "duplicate values";
    case "top10":
      return `${rule.bottom ? "bottom" : "top"} ${rule.rank}${rule.percent ? "%" : ""}`;
    case "formula":
      return rule.formula;
    case "colorScale":
      return `color scale ${rule.minColor} → ${rule.maxColor}`;
    case "dataBar":
      return rule.color ? `data bar ${rule.color}` : "data bar";
  }
}

const LISTED_VALUES = 5;

export function describeValidationRule(rule: DvRule): string {
  switch (rule.kind) {
    case "list":
      return `list (${rule.values.slice(0, LISTED_VALUES).join(", ")}${rule.values.length > LISTED_VALUES ? ", …" : ""})`;
    case "listRef":
      return `list from ${rule.range}`;
    case "numberBetween":
      return `number between ${rule.min} and ${rule.max}`;
    case "dateBetween":
      return `date between ${rule.start} and ${rule.end}`;
    case "checkbox":
      return "checkbox";
    case "formula":
      return `custom ${rule.formula}`;
  }
}
