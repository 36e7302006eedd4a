import { ConditionalFormattingRuleModel, ConditionalFormattingService } from "@univerjs/sheets-conditional-formatting";
import { type Disposer, type GridRuntime, wrapMethod } from "../../grid/index.ts";

/** The grid would look for each cell's rules, also where a sheet has none. That was a third of drawing a long list. */
export function skipSheetsWithoutRules({ univer }: GridRuntime): Disposer {
  const injector = univer.__getInjector();
  const rules = injector.get(ConditionalFormattingRuleModel);
  return wrapMethod(
    injector.get(ConditionalFormattingService),
    "composeStyle",
    (compose) => (unitId, sheetId, row, column) =>
      rules.getSubunitRules(unitId, sheetId)?.length ? compose(unitId, sheetId, row, column) : null,
  );
}
