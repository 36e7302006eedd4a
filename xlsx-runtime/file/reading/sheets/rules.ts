/** Reads conditional formats and validations, including those in the sheet's extensions. */
import type { XmlElement } from "../../../../ooxml/index.ts";
import { compact } from "../../../../shared/index.ts";
import { type ConditionalRule, type DataValidation, parseAreas } from "../../../../shared/workbook/index.ts";
import { shownFormula } from "../../../formulas/index.ts";
import { atLeast, extensionsOf, textAttr } from "../attributes.ts";
import { colorOf, type Palette } from "../formats/colors.ts";

const rangesOf = (holder: XmlElement) => parseAreas(holder.attr("sqref") ?? holder.child("sqref")?.text);
/** The formula of an element. Some programs write it with "=", as in a cell. */
const formulaOf = (element: XmlElement) => shownFormula((element.child("f") ?? element).text.replace(/^\s*=/, ""));

/** The operator of a rule. For rules about averages and periods, it is derived from other attributes. */
function operatorOf(rule: XmlElement): string | undefined {
  if (rule.attr("type") !== "aboveAverage") return rule.attr("timePeriod") ?? rule.attr("operator");
  const side = rule.flag("aboveAverage") === false ? "lessThan" : "greaterThan";
  return rule.flag("equalAverage") ? `${side}OrEqual` : side;
}

/** The standard deviations from the average to a rule's limit. A rule that includes the average has no other limit. */
function deviationsOf(rule: XmlElement): number | undefined {
  if (rule.attr("type") !== "aboveAverage" || rule.flag("equalAverage")) return undefined;
  const count = atLeast(1, rule.int("stdDev"));
  return count && rule.flag("aboveAverage") === false ? -count : count;
}

/**
 * Reads the conditional formats. A rule can have a second part in the sheet's extensions, or be there alone. `addStyle`
 * stores the format that such a rule contains, and returns its index.
 */
export function readConditionalRules(
  sheet: XmlElement,
  palette: Palette,
  addStyle: (dxf: XmlElement) => number,
): ConditionalRule[] {
  const rulesIn = (blocks: readonly XmlElement[]) =>
    blocks.flatMap((block) => {
      const ranges = rangesOf(block);
      return block.all("cfRule").map((rule) => ({ rule, ranges }));
    });
  const extended = rulesIn(extensionsOf(sheet, "conditionalFormattings").flatMap((list) => list.children));
  const twins = new Map(extended.map(({ rule }) => [rule.attr("id") ?? "", rule]));
  const plain = rulesIn(sheet.all("conditionalFormatting")).map((placed) => {
    const id = extensionsOf(placed.rule, "id")[0]?.text;
    return { ...placed, twin: id ? twins.get(id) : undefined };
  });
  const paired = new Set(plain.map(({ twin }) => twin));
  const alone = extended.filter(({ rule }) => !paired.has(rule)).map((placed) => ({ ...placed, twin: placed.rule }));
  return [...plain, ...alone].map(({ rule, ranges, twin }, position) => {
    const scale = rule.child("colorScale") ?? rule.child("dataBar") ?? rule.child("iconSet");
    const bar = twin?.child("dataBar");
    const dxf = rule.child("dxf");
    return compact({
      ranges,
      ruleType: rule.attr("type") ?? "expression",
      operator: operatorOf(rule),
      formulas: [...rule.all("formula"), ...rule.all("f")].map(formulaOf),
      text: textAttr(rule, "text"),
      dxfIndex: dxf ? addStyle(dxf) : atLeast(0, rule.int("dxfId")),
      priority: atLeast(0, rule.int("priority")) ?? position + 1,
      stopIfTrue: rule.flag("stopIfTrue") ?? false,
      rank: atLeast(0, rule.int("rank")),
      percent: rule.flag("percent") ?? false,
      bottom: rule.flag("bottom") ?? false,
      deviations: deviationsOf(rule),
      // Only the extended part of a data bar can have automatic limits.
      cfvos: ((bar?.child("cfvo") ? bar : scale)?.all("cfvo") ?? []).map((step) =>
        compact({
          kind: step.attr("type") ?? "num",
          value: step.attr("val") ?? step.child("f")?.text,
          gte: step.flag("gte"),
        }),
      ),
      colors: (scale?.children ?? [])
        .filter(({ name }) => name === "color" || name === "fillColor")
        .map((color) => colorOf(color, palette) ?? "#000000"),
      iconSetName: scale?.name === "iconSet" ? (scale.attr("iconSet") ?? "3TrafficLights1") : undefined,
      iconReverse: scale?.flag("reverse") ?? false,
      showValue: scale?.flag("showValue") ?? true,
      negativeColor: colorOf(bar?.child("negativeFillColor"), palette),
      negativeSameAsPositive: bar && (bar.flag("negativeBarColorSameAsPositive") ?? false),
      gradient: bar?.flag("gradient"),
    });
  });
}

export function readValidations(sheet: XmlElement): DataValidation[] {
  const lists = [...sheet.all("dataValidations"), ...extensionsOf(sheet, "dataValidations")];
  return lists
    .flatMap((list) => list.all("dataValidation"))
    .map((rule) =>
      compact({
        ranges: rangesOf(rule),
        ruleType: rule.attr("type") ?? "none",
        operator: rule.attr("operator"),
        formulas: [...rule.all("formula1"), ...rule.all("formula2")].map(formulaOf),
        allowBlank: rule.flag("allowBlank") ?? false,
        suppressDropdown: rule.flag("showDropDown") ?? false,
        showInputMessage: rule.flag("showInputMessage") ?? false,
        showErrorMessage: rule.flag("showErrorMessage") ?? false,
        errorStyle: rule.attr("errorStyle"),
        errorTitle: textAttr(rule, "errorTitle"),
        error: textAttr(rule, "error"),
        promptTitle: textAttr(rule, "promptTitle"),
        prompt: textAttr(rule, "prompt"),
      }),
    );
}
