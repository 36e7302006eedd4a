/** The values of a script. None of them gives access to objects or functions of the program. */
import type { Budget } from "./budget.ts";

export type Primitive = undefined | null | boolean | number | string;
export type Value = Primitive | Value[] | ScriptRecord | Callable | RegexValue;

/** A record. It never has a prototype, so that "constructor" and "__proto__" are ordinary keys. */
export interface ScriptRecord {
  [key: string]: Value;
}

export abstract class Callable {
  constructor(readonly invoke: (args: Value[], budget: Budget) => Value) {}
}

/** A function that is written in the script. */
export class ScriptFunction extends Callable {}

/** A function of the library or of the caller. */
export class Builtin extends Callable {
  constructor(
    invoke: Callable["invoke"],
    readonly members: ScriptRecord = newRecord(),
  ) {
    super(invoke);
  }
}

export class RegexValue {
  constructor(
    readonly pattern: string,
    readonly flags: string,
  ) {}
}

export function newRecord(fields: Readonly<ScriptRecord> = {}): ScriptRecord {
  return Object.assign(Object.create(null), fields);
}

export function isScriptRecord(value: unknown): value is ScriptRecord {
  return typeof value === "object" && value !== null && Object.getPrototypeOf(value) === null;
}

export function isPrimitive(value: Value): value is Primitive {
  return typeof value !== "object" || value === null;
}

export function call(callee: Value, args: Value[], budget: Budget): Value {
  budget.step(1);
  if (callee instanceof Callable) return callee.invoke(args, budget);
  throw new Error("Only documented functions and safe collection methods can be called");
}
