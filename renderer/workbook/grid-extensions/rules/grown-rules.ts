/** Extends validations and conditional formats of a sheet to more cells. */
import type { IMutationInfo, IRange } from "@univerjs/core";
import { UpdateDataValidationMutation, UpdateRuleType } from "@univerjs/data-validation";
import {
  ConditionalFormattingRuleModel,
  type IConditionFormattingRule,
  SetConditionalRuleMutation,
} from "@univerjs/sheets-conditional-formatting";
import { SheetDataValidationModel } from "@univerjs/sheets-data-validation";
import { isRecord, isSameJson } from "../../../../shared/index.ts";
import type { GridRuntime, targetOf } from "../../grid/index.ts";

interface Change {
  readonly redo: IMutationInfo;
  readonly undo: IMutationInfo;
}

interface Growth {
  /**
   * Returns the new ranges of a rule, or undefined if they don't change. `taken` has the ranges of all validations,
   * since a cell can only have one.
   */
  ranges(
    ranges: readonly IRange[],
    taken: readonly IRange[],
  ): { readonly before: readonly IRange[]; readonly after: readonly IRange[] } | undefined;
  formula?(formula: string): string;
}

/** The rule with the references of all its formulas extended. */
function grownRule<Value>(value: Value, grow: (formula: string) => string): Value {
  if (typeof value === "string") return (value.startsWith("=") ? grow(value) : value) as Value;
  if (Array.isArray(value)) return value.map((one) => grownRule(one, grow)) as Value;
  if (!isRecord(value)) return value;
  return Object.fromEntries(Object.entries(value).map(([key, one]) => [key, grownRule(one, grow)])) as Value;
}

/** The mutations that extend the ranges and formulas of validations and conditional formats. */
export function growRules(
  { univer }: GridRuntime,
  { unitId, subUnitId }: ReturnType<typeof targetOf>,
  { ranges: growRanges, formula: grow = (formula) => formula }: Growth,
): { readonly redos: IMutationInfo[]; readonly undos: IMutationInfo[] } {
  const injector = univer.__getInjector();
  const [validations, formats] = [SheetDataValidationModel, ConditionalFormattingRuleModel].map((model) =>
    injector.has(model as never) ? injector.get(model as never) : undefined,
  ) as [SheetDataValidationModel | undefined, ConditionalFormattingRuleModel | undefined];

  const ofCells = validations?.getRules(unitId, subUnitId) ?? [];
  const validated = ofCells.flatMap(({ ranges }) => ranges);
  const cellChanges = ofCells.flatMap((rule) => {
    const { uid: ruleId, type, ranges, formula1, formula2 } = rule;
    const change = (kind: UpdateRuleType, before: unknown, after: unknown): Change | [] => {
      const mutation = (payload: unknown) => ({
        id: UpdateDataValidationMutation.id,
        params: { unitId, subUnitId, ruleId, payload: { type: kind, payload }, source: "patched" },
      });
      return isSameJson(before, after) ? [] : { redo: mutation(after), undo: mutation(before) };
    };
    const places = growRanges(ranges, validated);
    const source = { type, formula1, formula2 };
    return [
      change(UpdateRuleType.RANGE, places?.before, places?.after),
      change(UpdateRuleType.SETTING, source, { type, ...grownRule({ formula1, formula2 }, grow) }),
    ].flat();
  });

  const lookChanges = (formats?.getSubunitRules(unitId, subUnitId) ?? []).flatMap((rule) => {
    const places = growRanges(rule.ranges, []);
    const before = { ...rule, ranges: [...(places?.before ?? rule.ranges)] };
    const after = { ...rule, ranges: [...(places?.after ?? rule.ranges)], rule: grownRule(rule.rule, grow) };
    const mutation = (rule: IConditionFormattingRule) => ({
      id: SetConditionalRuleMutation.id,
      params: { unitId, subUnitId, rule },
    });
    return isSameJson(before, after) ? [] : { redo: mutation(after), undo: mutation(before) };
  });
  const changes = [...cellChanges, ...lookChanges];
  return { redos: changes.map(({ redo }) => redo), undos: changes.map(({ undo }) => undo) };
}
