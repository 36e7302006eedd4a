import {
  DataValidationErrorStyle,
  DataValidationRenderMode,
  DataValidationType,
  ICommandService,
  type IDataValidationRule,
} from "@univerjs/core";
import {
  AddSheetDataValidationCommand,
  type IAddSheetDataValidationCommandParams,
  type IUpdateSheetDataValidationSettingCommandParams,
  UpdateSheetDataValidationSettingCommand,
} from "@univerjs/sheets-data-validation";
import { replaceReferenceTokens } from "../../../../xlsx-runtime/formulas/index.ts";
import type { Disposer, GridRuntime } from "../../grid/index.ts";

/** "=List!A2:A5" becomes "=List!$A$2:$A$5". */
export function withFixedReferences(formula: string): string {
  return replaceReferenceTokens(formula, (_, token) => {
    const start = token.lastIndexOf("!") + 1;
    return token.slice(0, start) + token.slice(start).replace(/\$?([A-Za-z]+|\d+)/g, "$$$1");
  });
}

/** Adds a rule to the selection, and opens it in the panel. */
const NEW_RULE = "data-validation.command.addRuleAndOpen";

/**
 * A new rule allows everything until people say what it asks for; from then on it keeps other values out. The grid would
 * begin with cells that must be 100, and let others in with a mark. A list shows an arrow instead of coloured labels, and
 * has the same source in every cell, which files say with fixed references.
 */
export function installNewValidationDefaults({ univer }: GridRuntime): Disposer {
  let isNew = false;
  const hook = univer
    .__getInjector()
    .get(ICommandService)
    .beforeCommandExecuted(({ id, params }) => {
      if (id === NEW_RULE) isNew = true;
      else if (id === AddSheetDataValidationCommand.id && params) {
        const { rule } = params as IAddSheetDataValidationCommandParams;
        rule.renderMode ??= DataValidationRenderMode.ARROW;
        if (isNew) Object.assign(rule, FRESH);
        isNew = false;
      } else if (id === UpdateSheetDataValidationSettingCommand.id && params) {
        const { setting } = params as IUpdateSheetDataValidationSettingCommandParams;
        const isList = setting.type === DataValidationType.LIST || setting.type === DataValidationType.LIST_MULTIPLE;
        if (isList && setting.formula1?.startsWith("=")) setting.formula1 = withFixedReferences(setting.formula1);
      }
    });
  return () => hook.dispose();
}

const FRESH: Partial<IDataValidationRule> = {
  type: DataValidationType.ANY,
  formula1: undefined,
  errorStyle: DataValidationErrorStyle.STOP,
  showErrorMessage: true,
  allowBlank: true,
};
