/** The global objects of a script. They are created for each run, since a script can change them. */
import { type Budget, COLLECTION_WORK } from "../language/budget.ts";
import { toNumber, toText } from "../language/conversions.ts";
import { cloneData, jsonText } from "../language/data.ts";
import { Builtin, isScriptRecord, newRecord, type ScriptRecord, type Value } from "../language/values.ts";

const OF_ONE_NUMBER = ["abs", "ceil", "floor", "round", "trunc", "sqrt", "sign"] as const;

export function libraryGlobals(): ScriptRecord {
  return {
    Math: newRecord({
      ...Object.fromEntries(
        OF_ONE_NUMBER.map((name) => [name, unary((value, budget) => Math[name](toNumber(value, budget)))]),
      ),
      max: folding(Math.max),
      min: folding(Math.min),
      pow: new Builtin(([base, exponent], budget) => toNumber(base, budget) ** toNumber(exponent, budget)),
      PI: Math.PI,
      E: Math.E,
    }),
    Number: unary(toNumber, newRecord({ isFinite: unary(Number.isFinite), isInteger: unary(Number.isInteger) })),
    String: unary(toText),
    Boolean: unary(Boolean),
    Object: newRecord({ keys: listing(Object.keys), values: listing(Object.values), entries: listing(Object.entries) }),
    Array: newRecord({ isArray: unary(Array.isArray) }),
    JSON: newRecord({ stringify: unary(jsonText), parse: unary(parseJson) }),
  };
}

function unary(apply: (value: Value, budget: Budget) => Value, members?: ScriptRecord): Builtin {
  return new Builtin(([value], budget) => apply(value, budget), members);
}

/**
 * Creates a function that compares its arguments one by one, since a spread array can have more values than a native
 * call accepts.
 */
function folding(pick: (...values: number[]) => number): Builtin {
  return new Builtin((args, budget) =>
    args.reduce<number>((best, value) => pick(best, toNumber(value, budget)), pick()),
  );
}

function listing(list: (record: ScriptRecord) => Value[]): Builtin {
  return unary((value, budget) => {
    const items = isScriptRecord(value) ? list(value) : [];
    budget.spend(items.length * COLLECTION_WORK);
    return items;
  });
}

function parseJson(source: Value, budget: Budget): Value {
  const text = toText(source, budget);
  budget.spendOnItems(text.length);
  return cloneData(JSON.parse(text), budget);
}
