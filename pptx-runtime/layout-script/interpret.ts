/** Runs a script in a small subset of ECMAScript. It can only use the data that it is given and the library. */
import { Budget } from "./language/budget.ts";
import { cloneData } from "./language/data.ts";
import { parseScript } from "./language/parse.ts";
import { Scope } from "./language/scope.ts";
import { closure, resultOf } from "./language/statements.ts";
import { Builtin, type Value } from "./language/values.ts";
import { libraryGlobals } from "./library/globals.ts";

/** A function of the program that scripts can call. Its arguments are copies that consist of plain data. */
export type HostFunction = (args: Value[], budget: Budget) => void;

interface ScriptGlobals {
  readonly data: Readonly<Record<string, unknown>>;
  readonly functions: Readonly<Record<string, HostFunction>>;
}

/** Runs a script, and returns a copy of its result. All errors are thrown, and the script can't catch them. */
export function interpretLayoutScript(code: string, { data, functions }: ScriptGlobals, budget = new Budget()): Value {
  const program = parseScript(code, budget);
  const scope = new Scope();
  for (const [name, value] of Object.entries(data)) scope.declare(name, cloneData(value, budget));
  for (const [name, perform] of Object.entries(functions)) {
    scope.declare(
      name,
      new Builtin(
        (args) =>
          void perform(
            args.map((arg) => cloneData(arg, budget)),
            budget,
          ),
      ),
    );
  }
  for (const [name, value] of Object.entries(libraryGlobals())) scope.declare(name, value);
  return cloneData(resultOf(program, scope, { budget, closure }), budget);
}
