/**
 * All validations follow rows, columns and cells that come, go or move in one way, with the formula of their first cell: lists,
 * boxes to tick and mere messages, too.
 */
import { DataValidationType, type IDataValidationRule, type Injector } from "@univerjs/core";
import {
  DataValidationModel,
  DataValidatorRegistryService,
  getRuleSetting,
  UpdateRuleType,
} from "@univerjs/data-validation";
import { type Disposer, type GridRuntime, inReverse, wrapMethod } from "../../grid/index.ts";

export function installMovedValidations(runtime: GridRuntime): Disposer {
  if (!runtime.univer.__getInjector().has(DataValidationModel)) return () => {};
  return inReverse([keepOtherSettings(runtime), followFirstCell(runtime)]);
}

/** Where only the formulas of a rule change, nothing is said of whether its cells may be empty, and the grid would forget that. */
function keepOtherSettings({ univer }: GridRuntime): Disposer {
  const rules = univer.__getInjector().get(DataValidationModel);
  return wrapMethod(rules, "updateRule", (update) => (unitId, sheetId, ruleId, change, source) => {
    const rule = change.type === UpdateRuleType.SETTING && rules.getRuleById(unitId, sheetId, ruleId);
    const whole = rule ? { ...change, payload: { ...getRuleSetting(rule), ...change.payload } } : change;
    update(unitId, sheetId, ruleId, whole, source);
  });
}

/** These the grid would move by its own rules, and without their formulas. */
const APART = [
  DataValidationType.LIST,
  DataValidationType.LIST_MULTIPLE,
  DataValidationType.CHECKBOX,
  DataValidationType.ANY,
];

interface Follower {
  registerRule(unitId: string, sheetId: string, rule: IDataValidationRule): void;
}

/** Whatever has validations follow their cells. The framework doesn't export it. */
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
 * Where a rule is taken from some of its cells, or gets new ones, the grid moves its formula along with the first cell, unless
 * it is of a kind that says otherwise. It asks the same when it registers a rule to be computed, where a list is to stay what
 * it is.
 */
function followFirstCell({ univer }: GridRuntime): Disposer {
  const injector = univer.__getInjector();
  const rules = injector.get(DataValidationModel);
  const validators = injector.get(DataValidatorRegistryService);
  let moves = true;
  const saying =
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
    wrapMethod(rules, "addRule", saying(false)),
    wrapMethod(rules, "updateRule", saying(false)),
    wrapMethod(rules, "removeRule", saying(false)),
    ...followersOf(injector).map((follower) => wrapMethod(follower, "registerRule", saying(true))),
  ];
  for (const type of APART) {
    const validator = validators.getValidatorItem(type);
    if (!validator) continue;
    Object.defineProperty(validator, "offsetFormulaByRange", { configurable: true, get: () => moves });
    disposers.push(() => {
      Object.defineProperty(validator, "offsetFormulaByRange", { configurable: true, writable: true, value: false });
    });
  }
  return inReverse(disposers);
}
