/**
 * Applies the form of a validation only when people confirm it, as one undo step. The grid would apply each choice
 * immediately. If people then closed the form, the cells would be left with an incomplete rule that rejects entries.
 */
import {
  DataValidationErrorStyle,
  DataValidationRenderMode,
  DataValidationType,
  type DependencyIdentifier,
  ICommandService,
  type IDataValidationRule,
  type Injector,
  type ISheetDataValidationRule,
  IUniverInstanceService,
  shallowEqual,
} from "@univerjs/core";
import {
  DataValidatorRegistryScope,
  DataValidatorRegistryService,
  getRuleOptions,
  getRuleSetting,
} from "@univerjs/data-validation";
import { getSheetCommandTarget } from "@univerjs/sheets";
import {
  AddSheetDataValidationCommand,
  createDefaultNewRule,
  type IAddSheetDataValidationCommandParams,
  type IRemoveSheetDataValidationCommandParams,
  type IUpdateSheetDataValidationRangeCommandParams,
  ListValidator,
  RemoveSheetDataValidationCommand,
  SheetDataValidationModel,
  UpdateSheetDataValidationOptionsCommand,
  UpdateSheetDataValidationRangeCommand,
  UpdateSheetDataValidationSettingCommand,
} from "@univerjs/sheets-data-validation";
import { isSameJson } from "../../../../shared/index.ts";
import { type Disposer, type GridRuntime, historyOf, inReverse, wrapMethod } from "../../grid/index.ts";
import { isInPanelFormula } from "../editing/formulas-elsewhere.ts";

/** A new rule. It allows every value until people choose a kind of validation, and then rejects invalid ones. */
const FRESH: Partial<IDataValidationRule> = {
  type: DataValidationType.ANY,
  operator: undefined,
  formula1: undefined,
  errorStyle: DataValidationErrorStyle.STOP,
  showErrorMessage: true,
  allowBlank: true,
  // Lists show an arrow instead of coloured labels.
  renderMode: DataValidationRenderMode.ARROW,
};

interface RuleForm {
  readonly unitId: string;
  readonly subUnitId: string;
  /** The rule as entered so far. The form is restored from it when people return from another sheet. */
  rule: ISheetDataValidationRule;
}

interface RulePanel {
  readonly activeRule?: RuleForm | null;
  /** Opens the form of a rule, or the list of all rules if it is null, as after a form was confirmed. */
  setActiveRule(form: RuleForm | null | undefined): void;
  /** The sheet of the rule whose form stays open while people select cells on another sheet. */
  getFocusFormulaEditorActiveRuleSubUnitId(): string | null;
}

/** The grid's service for the panel of rules, which it doesn't export. */
function panelOf(injector: Injector): RulePanel {
  const { dependencyMap } = Reflect.get(injector, "dependencyCollection") as {
    readonly dependencyMap: ReadonlyMap<DependencyIdentifier<unknown>, unknown>;
  };
  for (const known of dependencyMap.keys())
    if (typeof known === "function" && "setActiveRule" in Object(known.prototype))
      return injector.get(known) as RulePanel;
  throw new Error("The grid has no panel for validations.");
}

/** Opens the form of a new rule for the selected cells. */
export function openNewValidation({ univer, api }: GridRuntime): void {
  const injector = univer.__getInjector();
  const target = getSheetCommandTarget(injector.get(IUniverInstanceService));
  if (!target || !api.syncExecuteCommand("data-validation.operation.open-validation-panel", { isAdd: true })) return;
  const { unitId, subUnitId } = target;
  panelOf(injector).setActiveRule({ unitId, subUnitId, rule: { ...createDefaultNewRule(injector), ...FRESH } });
}

/**
 * Hides options that files can't store: cells with several items of a list, and checkboxes with values other than TRUE
 * and FALSE.
 */
function hideUnsupportedOptions(validators: DataValidatorRegistryService): Disposer {
  const box = validators.getValidatorItem(DataValidationType.CHECKBOX);
  if (box) Object.defineProperty(box, "formulaInput", { get: () => undefined, set() {} });
  return wrapMethod(
    validators,
    "getValidatorsByScope",
    (all) => (scope) => all(scope)?.filter(({ id }) => id !== DataValidationType.LIST_MULTIPLE),
  );
}

export function confirmValidations(runtime: GridRuntime): Disposer {
  const injector = runtime.univer.__getInjector();
  const commands = injector.get(ICommandService);
  const rules = injector.get(SheetDataValidationModel);
  const validators = injector.get(DataValidatorRegistryService);
  const panel = panelOf(injector);
  /** The rule as it was when its form was opened. */
  let opened: ISheetDataValidationRule | undefined;
  let confirmed: ISheetDataValidationRule | undefined;

  function write({ unitId, subUnitId, rule }: RuleForm, before: ISheetDataValidationRule): boolean {
    if (!rules.getRuleById(unitId, subUnitId, rule.uid))
      return commands.syncExecuteCommand(AddSheetDataValidationCommand.id, { unitId, subUnitId, rule });
    const send = (id: string, change: object) =>
      commands.syncExecuteCommand(id, { unitId, subUnitId, ruleId: rule.uid, ...change });
    const [setting, options] = [getRuleSetting(rule), getRuleOptions(rule)];
    const endStep = historyOf(runtime).joinSteps(unitId);
    try {
      return (
        (shallowEqual(setting, getRuleSetting(before)) ||
          send(UpdateSheetDataValidationSettingCommand.id, { setting })) &&
        (shallowEqual(options, getRuleOptions(before)) ||
          send(UpdateSheetDataValidationOptionsCommand.id, { options })) &&
        (rule.ranges === before.ranges || send(UpdateSheetDataValidationRangeCommand.id, { ranges: rule.ranges }))
      );
    } finally {
      endStep();
    }
  }

  /**
   * Whether a command comes from the open form, and so has to wait until people confirm it. Other changes of rules
   * don't wait.
   */
  function waitsForConfirmation(id: string, params: unknown): boolean {
    switch (id) {
      case AddSheetDataValidationCommand.id:
        Object.assign((params as IAddSheetDataValidationCommandParams).rule, FRESH);
        return true;
      case UpdateSheetDataValidationSettingCommand.id:
      case UpdateSheetDataValidationOptionsCommand.id:
        return true;
      case UpdateSheetDataValidationRangeCommand.id: {
        // A range that people were still typing when they confirmed the form arrives a second later.
        const { ruleId, ranges } = params as IUpdateSheetDataValidationRangeCommandParams;
        return ruleId !== confirmed?.uid || isSameJson(ranges, confirmed.ranges);
      }
      case RemoveSheetDataValidationCommand.id: {
        const { unitId, subUnitId, ruleId } = params as IRemoveSheetDataValidationCommandParams;
        if (ruleId === opened?.uid) opened = undefined;
        return !rules.getRuleById(unitId, subUnitId, ruleId);
      }
      default:
        return false;
    }
  }

  const disposers = [
    hideUnsupportedOptions(validators),
    wrapMethod(panel, "setActiveRule", (show) => (form) => {
      const done = form === null && opened ? panel.activeRule : undefined;
      if (done && opened && !write(done, opened)) return;
      confirmed = done?.rule;
      opened = form?.rule;
      show(form && { ...form });
    }),
    // The grid keeps the form open only for the source of a list, but people may select cells of other sheets for any
    // formula.
    wrapMethod(panel, "getFocusFormulaEditorActiveRuleSubUnitId", (find) => () => {
      return find() ?? (isInPanelFormula() ? (panel.activeRule?.subUnitId ?? null) : null);
    }),
    wrapMethod(
      commands,
      "executeCommand",
      (run) =>
        ((id, params, options) =>
          waitsForConfirmation(id, params) ? Promise.resolve(true) : run(id, params, options)) as typeof run,
    ),
    ...(validators.getValidatorsByScope(DataValidatorRegistryScope.SHEET) ?? []).map((validator) =>
      wrapMethod(validator, "validatorFormula", (validate) => (rule, ...place) => {
        // The form validates its rule whenever it is shown, and before it is confirmed.
        if (panel.activeRule?.rule.uid === rule.uid) panel.activeRule.rule = rule as ISheetDataValidationRule;
        return validate(rule, ...place);
      }),
    ),
  ];
  const list = validators.getValidatorItem(DataValidationType.LIST);
  // The form would continue to show the items of the previous source.
  if (list instanceof ListValidator) disposers.push(wrapMethod(list, "getListAsync", () => () => Promise.resolve([])));
  return inReverse(disposers);
}
