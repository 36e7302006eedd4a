import { CopySheetCommand, SheetInterceptorService } from "@univerjs/sheets";
import { ConditionalFormattingRuleModel } from "@univerjs/sheets-conditional-formatting";
import type { Disposer, GridRuntime } from "../../grid/index.ts";
import { hooksFor } from "../../journal/index.ts";

/**
 * Keeps the order of a copied sheet's rules. The grid puts each rule before the one copied last, which reverses their
 * order.
 */
export function installCopiedRuleOrder({ univer }: GridRuntime): Disposer {
  const injector = univer.__getInjector();
  const interception = injector.get(SheetInterceptorService).interceptCommand({
    getMutations({ id, params = {} }) {
      const { unitId, targetSubUnitId }: { unitId?: string; targetSubUnitId?: string } = params;
      if (id !== CopySheetCommand.id || !unitId || !targetSubUnitId) return { redos: [], undos: [] };
      const turnRound = () => {
        const model = injector.get(ConditionalFormattingRuleModel);
        const [first, ...others] = [...(model.getSubunitRules(unitId, targetSubUnitId) ?? [])];
        let top = first?.cfId ?? "";
        for (const { cfId } of others) {
          model.moveRulePriority(unitId, targetSubUnitId, { id: cfId, type: "self" }, { id: top, type: "self" });
          top = cfId;
        }
      };
      return { redos: [hooksFor({ univer }, { redo: turnRound, undo() {}, outlivesSaves: true }).redo], undos: [] };
    },
  });
  return () => interception.dispose();
}
