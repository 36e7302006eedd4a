/**
 * Keeps the order of conditional formats, of which the first one that applies wins. The grid puts each added rule
 * before all others, also if it was split from another rule, came with moved cells, or is restored by an undo.
 */
import type { IMutationInfo, IUndoRedoCommandInfosByInterceptor } from "@univerjs/core";
import {
  AddConditionalRuleMutation,
  ConditionalFormattingRuleModel,
  DeleteConditionalRuleMutation,
  type IAddConditionalRuleMutationParams,
} from "@univerjs/sheets-conditional-formatting";
import type { GridRuntime } from "../../../grid/index.ts";
import { hooksFor } from "../../../journal/index.ts";

type Changes = Pick<IUndoRedoCommandInfosByInterceptor, "redos" | "undos">;

interface OnSheet {
  readonly unitId: string;
  readonly subUnitId: string;
}

interface AddedRule {
  readonly sheetId: string;
  readonly id: string;
}

/**
 * Joins changes of rules so that these keep their order. Each change concerns one rule, named by its first mutation.
 * Rules that it adds come right after that one.
 */
export function keepingRuleOrder(runtime: GridRuntime, changes: readonly Changes[]): Changes {
  const redos = changes.flatMap((change) => change.redos);
  const undos = changes.flatMap((change) => change.undos);
  const added = new Map<string, AddedRule[]>();
  for (const change of changes) {
    const { cfId } = (change.redos[0]?.params ?? {}) as { readonly cfId?: string };
    if (cfId !== undefined) added.set(cfId, change.redos.flatMap(addedRule));
  }
  const moves = [...redos, ...undos].flatMap(({ id, params }) => (MOVING.includes(id) ? [params as OnSheet] : []));
  const [first] = moves;
  if (!first) return { redos, undos };
  const { unitId } = first;
  const rules = runtime.univer.__getInjector().get(ConditionalFormattingRuleModel);
  const orders = [...new Set(moves.map(({ subUnitId }) => subUnitId))].map((sheetId) => {
    const before = (rules.getSubunitRules(unitId, sheetId) ?? []).map(({ cfId }) => cfId);
    const addedTo = (id: string) => (added.get(id) ?? []).filter((one) => one.sheetId === sheetId).map((one) => one.id);
    const others = [...(rules.getUnitRules(unitId) ?? [])].filter(([id]) => id !== sheetId).flatMap(([, all]) => all);
    const after = [...others.flatMap(({ cfId }) => addedTo(cfId)), ...before.flatMap((id) => [id, ...addedTo(id)])];
    return { sheetId, before, after };
  });
  const put = (order: "before" | "after") => () => {
    for (const one of orders) orderRules(rules, unitId, one.sheetId, one[order]);
  };
  const hooks = hooksFor(runtime, { redo: put("after"), undo: put("before"), outlivesSaves: true });
  return { redos: [...redos, hooks.redo], undos: [...undos, hooks.undo] };
}

const MOVING: readonly string[] = [AddConditionalRuleMutation.id, DeleteConditionalRuleMutation.id];

function addedRule({ id, params }: IMutationInfo): AddedRule[] {
  if (id !== AddConditionalRuleMutation.id) return [];
  const { subUnitId, rule } = params as IAddConditionalRuleMutationParams;
  return [{ sheetId: subUnitId, id: rule.cfId }];
}

function orderRules(
  rules: ConditionalFormattingRuleModel,
  unitId: string,
  sheetId: string,
  order: readonly string[],
): void {
  const isThere = (id: string) => rules.getRule(unitId, sheetId, id) !== undefined;
  for (const [at, id] of order.filter(isThere).entries()) {
    const next = rules.getSubunitRules(unitId, sheetId)?.[at]?.cfId;
    if (next !== undefined && next !== id)
      rules.moveRulePriority(unitId, sheetId, { id, type: "self" }, { id: next, type: "self" });
  }
}
