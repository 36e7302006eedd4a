/** The methods of a script's arrays. Callbacks are called like any function, so that each call counts as a step. */
import type { Budget } from "../language/budget.ts";
import { toNumber, toOptionalNumber, toText } from "../language/conversions.ts";
import { displayText, joinTexts, requireCollectionSize } from "../language/data.ts";
import { strictlyEqual } from "../language/operators.ts";
import { call, type Value } from "../language/values.ts";

type ArrayMethod = (array: Value[], args: Value[], budget: Budget) => Value;
type Visitor = (item: Value, index: number) => Value;

const visiting =
  (walk: (array: Value[], visit: Visitor) => Value): ArrayMethod =>
  (array, [callback], budget) =>
    walk(array, (item, index) => call(callback, [item, index, array], budget));

/** Wraps a method that reads the whole array within a single step. */
const sweeping =
  (method: ArrayMethod): ArrayMethod =>
  (array, args, budget) => {
    budget.spendOnItems(array.length);
    return method(array, args, budget);
  };

export const ARRAY_METHODS: ReadonlyMap<string, ArrayMethod> = new Map(
  Object.entries<ArrayMethod>({
    forEach: visiting((array, visit) => void array.forEach(visit)),
    map: visiting((array, visit) => array.map(visit)),
    filter: visiting((array, visit) => array.filter(visit)),
    find: visiting((array, visit) => array.find(visit)),
    findIndex: visiting((array, visit) => array.findIndex(visit)),
    some: visiting((array, visit) => array.some(visit)),
    every: visiting((array, visit) => array.every(visit)),
    reduce,
    slice: sweeping((array, [start, end], budget) =>
      array.slice(toOptionalNumber(start, budget), toOptionalNumber(end, budget)),
    ),
    indexOf: sweeping((array, [wanted], budget) => array.findIndex((item) => strictlyEqual(item, wanted, budget))),
    includes: sweeping((array, [wanted], budget) =>
      Number.isNaN(wanted) ? array.some(Number.isNaN) : array.some((item) => strictlyEqual(item, wanted, budget)),
    ),
    join: sweeping((array, [separator = ","], budget) =>
      joinTexts(
        array.map((item) => displayText(item, budget)),
        toText(separator, budget),
        budget,
      ),
    ),
    push(array, items) {
      requireCollectionSize(array.length + items.length);
      return array.push(...items);
    },
    unshift: sweeping((array, items) => {
      requireCollectionSize(array.length + items.length);
      return array.unshift(...items);
    }),
    pop: (array) => array.pop(),
    shift: sweeping((array) => array.shift()),
    reverse: sweeping((array) => array.reverse()),
    sort: sweeping((array, [comparator], budget) =>
      array.sort((a, b) =>
        comparator === undefined ? compareAsTexts(a, b, budget) : toNumber(call(comparator, [a, b], budget), budget),
      ),
    ),
  }),
);

function reduce(array: Value[], args: Value[], budget: Budget): Value {
  const [callback, initial] = args;
  const fold = (total: Value, item: Value, index: number) => call(callback, [total, item, index, array], budget);
  if (args.length > 1) return array.reduce(fold, initial);
  if (array.length === 0) throw new Error("Reduce of empty array with no initial value");
  return array.reduce(fold);
}

function compareAsTexts(a: Value, b: Value, budget: Budget): number {
  budget.spendOnItems(4);
  const [first, second] = [toText(a, budget), toText(b, budget)];
  return Number(first > second) - Number(first < second);
}
