/**
 * When cells move, the grid adjusts the formula of a data validation to its first cell, except for lists, checkboxes
 * and mere messages. Here these are adjusted in the same way.
 */
import { DataValidationType, type IDataValidationRule, type Injector } from "@univerjs/core";
import {
  DataValidationModel,
  DataValidatorRegistryService,
  getRuleSetting,
  UpdateRuleType,
} from "@univerjs/data-validation";
import { type Disposer, type GridRuntime, inReverse, wrapMethod } from "../../../grid/index.ts";

export function installMovedValidations(runtime: GridRuntime): Disposer {
  if (!runtime.univer.__getInjector().has(DataValidationModel)) return () => {};
  return inReverse([keepOtherSettings(runtime), keepWithoutFormulas(runtime), followFirstCell(runtime)]);
}

/**
 * A rule that moves gets "" for each formula that it doesn't have. A checkbox would take that for the value of a ticked
 * cell, so that all of them lost their ticks.
 */
function keepWithoutFormulas({ univer }: GridRuntime): Disposer {
  const rules = univer.__getInjector().get(DataValidationModel);
  const cleaned = <Rule extends Pick<IDataValidationRule, "formula1" | "formula2">>(rule: Rule): Rule => ({
    ...rule,
    ...(rule.formula1 === "" && { formula1: undefined }),
    ...(rule.formula2 === "" && { formula2: undefined }),
  });
  return inReverse([
    wrapMethod(rules, "addRule", (add) => (unitId, sheetId, rule, ...others) => {
      add(unitId, sheetId, Array.isArray(rule) ? rule.map(cleaned) : cleaned(rule), ...others);
    }),
    wrapMethod(rules, "updateRule", (update) => (unitId, sheetId, ruleId, change, source) => {
      const isWhole = change.type === UpdateRuleType.ALL;
      update(unitId, sheetId, ruleId, isWhole ? { ...change, payload: cleaned(change.payload) } : change, source);
    }),
  ]);
}

/**
 * A change of a rule's formulas leaves out the rule's other settings, such as whether blanks are allowed. The grid
 * would lose them.
 */
function keepOtherSettings({ univer }: GridRuntime): Disposer {
  const rules = univer.__getInjector().get(DataValidationModel);
  return wrapMethod(rules, "updateRule", (update) => (unitId, sheetId, ruleId, change, source) => {
    const rule = change.type === UpdateRuleType.SETTING && rules.getRuleById(unitId, sheetId, ruleId);
    const whole = rule ? { ...change, payload: { ...getRuleSetting(rule), ...change.payload } } : change;
    update(unitId, sheetId, ruleId, whole, source);
  });
}

/** The kinds of validation whose formulas the grid doesn't adjust. */
const WITHOUT_OFFSET = [
  DataValidationType.LIST,
  DataValidationType.LIST_MULTIPLE,
  DataValidationType.CHECKBOX,
  DataValidationType.ANY,
];

interface Follower {
  registerRule(unitId: string, sheetId: string, rule: IDataValidationRule): void;
}

/**
 * The grid's services that move validations with their cells. It doesn't export them, so they are found by their
 * methods.
 */
function followersOf(injector: Injector): Follower[] {
  const { dependencyMap } = Reflect.get(injector, "dependencyCollection") as {
    readonly dependencyMap: ReadonlyMap<Parameters<Injector["get"]>[0], unknown>;
  };
  return [...dependencyMap.keys()].flatMap((known) => {
    const methods = typeof known === "function" ? Object(known.prototype) : {};
    if (!("_initRefRange" in methods && "register" in methods)) return [];
    const follower = injector.get(known) as Partial<Follower>;
    return follower.registerRule ? [follower as Follower] : [];
  });
}

/**
 * When the cells of a rule change, the grid adjusts the rule's formula to the new first cell if its validator has
 * `offsetFormulaByRange` set. The grid reads the same property when a rule is added or updated, where the formula must
 * stay as it is. So the property changes with the caller.
 */
function followFirstCell({ univer }: GridRuntime): Disposer {
  const injector = univer.__getInjector();
  const rules = injector.get(DataValidationModel);
  const validators = injector.get(DataValidatorRegistryService);
  let moves = true;
  const whileMoving =
    (answer: boolean) =>
    <Given extends unknown[]>(change: (...given: Given) => void) =>
    (...given: Given) => {
      const before = moves;
      moves = answer;
      try {
        change(...given);
      } finally {
        moves = before;
      }
    };
  const disposers = [
    wrapMethod(rules, "addRule", whileMoving(false)),
    wrapMethod(rules, "updateRule", whileMoving(false)),
    wrapMethod(rules, "removeRule", whileMoving(false)),
    ...followersOf(injector).map((follower) => wrapMethod(follower, "registerRule", whileMoving(true))),
  ];
  for (const type of WITHOUT_OFFSET) {
    const validator = validators.getValidatorItem(type);
    if (!validator) continue;
    Object.defineProperty(validator, "offsetFormulaByRange", { configurable: true, get: () => moves });
    disposers.push(() => {
      Object.defineProperty(validator, "offsetFormulaByRange", { configurable: true, writable: true, value: false });
    });
  }
  return inReverse(disposers);
}
