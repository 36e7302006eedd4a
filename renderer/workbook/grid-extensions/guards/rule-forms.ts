/** The forms of validations and conditional formats stay open, and say why, while no file can hold what was typed. */
import { DataValidationType, ICommandService } from "@univerjs/core";
import { DataValidatorRegistryScope, DataValidatorRegistryService } from "@univerjs/data-validation";
import { LexerTreeBuilder } from "@univerjs/engine-formula";
import {
  AddCfCommand,
  CFRuleType,
  CFSubRuleType,
  type IAddCfCommandParams,
  SetCfCommand,
} from "@univerjs/sheets-conditional-formatting";
import {
  type IUpdateSheetDataValidationSettingCommandParams,
  UpdateSheetDataValidationSettingCommand,
} from "@univerjs/sheets-data-validation";
import { MAX_LISTED_ITEMS } from "../../../../shared/workbook/index.ts";
import { soundFormula } from "../../../../xlsx-runtime/formulas/index.ts";
import { formulaObjection } from "../../formulas/index.ts";
import { type Disposer, type GridRuntime, inReverse, wrapMethod } from "../../grid/index.ts";
import { t } from "../texts.ts";

const LISTS: readonly string[] = [DataValidationType.LIST, DataValidationType.LIST_MULTIPLE];

function objectionTo(type: string, text = ""): string | undefined {
  if (text.startsWith("=")) return formulaObjection(text);
  return LISTS.includes(type) && text.length > MAX_LISTED_ITEMS ? t.listTooLong({ n: MAX_LISTED_ITEMS }) : undefined;
}

const mended = (text: string) => (text.startsWith("=") ? (soundFormula(text) ?? text) : text);

export function refuseUnfitRules({ univer }: GridRuntime): Disposer {
  const injector = univer.__getInjector();
  const validators = injector.get(DataValidatorRegistryService).getValidatorsByScope(DataValidatorRegistryScope.SHEET);
  const disposers = (validators ?? []).map((validator) =>
    wrapMethod(validator, "validatorFormula", (validate) => (rule, ...place) => {
      const formula1 = objectionTo(rule.type, rule.formula1);
      // Behind a list's items the grid keeps their colours.
      const formula2 = LISTS.includes(rule.type) ? undefined : objectionTo(rule.type, rule.formula2);
      return formula1 || formula2 ? { success: false, formula1, formula2 } : validate(rule, ...place);
    }),
  );
  // So many brackets are missing at its end. The form of a conditional format takes a formula where it is none.
  const brackets = wrapMethod(injector.get(LexerTreeBuilder), "checkIfAddBracket", (count) => (formula) => {
    return count(formula) || (formula.startsWith("=") && formulaObjection(formula) ? -1 : 0);
  });
  const mending = injector.get(ICommandService).beforeCommandExecuted(({ id, params }) => {
    if (id === AddCfCommand.id || id === SetCfCommand.id) {
      const { rule } = (params as IAddCfCommandParams).rule;
      if (rule.type === CFRuleType.highlightCell && rule.subType === CFSubRuleType.formula)
        rule.value = mended(rule.value);
    } else if (id === UpdateSheetDataValidationSettingCommand.id) {
      const { setting } = params as IUpdateSheetDataValidationSettingCommandParams;
      if (setting.formula1) setting.formula1 = mended(setting.formula1);
      if (setting.formula2) setting.formula2 = mended(setting.formula2);
    }
  });
  return inReverse([...disposers, brackets, () => mending.dispose()]);
}
