import type { Function as FunctionNode } from "acorn";
import type { Budget } from "./budget.ts";
import type { Scope } from "./scope.ts";
import type { ScriptFunction } from "./values.ts";

/** The state of a running script. */
export interface Run {
  readonly budget: Budget;
  /**
   * Creates a function. This is passed on to avoid a circular import, since functions contain statements, and these
   * contain expressions.
   */
  readonly closure: (node: FunctionNode, scope: Scope, run: Run) => ScriptFunction;
}
