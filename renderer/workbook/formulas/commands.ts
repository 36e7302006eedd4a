/** The commands of the ribbon that are about formulas. */
import type { ViewCommandContext } from "../view/index.ts";
import { clearTraces, traceDependents, tracePrecedents } from "./auditing/trace-commands.ts";

export const FORMULA_COMMANDS: Readonly<Record<string, (context: ViewCommandContext) => unknown>> = {
  "trace-precedents": tracePrecedents,
  "trace-dependents": traceDependents,
  "trace-clear": clearTraces,
};
