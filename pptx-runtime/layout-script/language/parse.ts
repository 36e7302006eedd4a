/** Parses a script. The parser's own work is limited too, since it comes before the first step. */
import { Parser, type Program } from "acorn";
import { admitRegex } from "../library/regex.ts";
import type { Budget } from "./budget.ts";

/** The maximum length of a script. The parser compares each declared name with all earlier ones. */
const MAX_SCRIPT_LENGTH = 100_000;

declare module "acorn" {
  interface Parser {
    /** A method for plugins that is missing in the parser's type declarations. */
    validateRegExpPattern(literal: { source: string; flags: string }): void;
  }
}

export function parseScript(code: string, budget: Budget): Program {
  if (code.length > MAX_SCRIPT_LENGTH)
    throw new Error(`A layout script may be ${MAX_SCRIPT_LENGTH.toLocaleString("en-US")} characters long at most`);
  // A parser that checks regular expressions first. Otherwise, it would create the engine's own `RegExp` of each
  // literal, which alone can take minutes.
  class BoundedParser extends Parser {
    override validateRegExpPattern(literal: { source: string; flags: string }): void {
      admitRegex(literal.source, literal.flags, budget);
      super.validateRegExpPattern(literal);
    }
  }
  return BoundedParser.parse(code, { ecmaVersion: "latest", allowReturnOutsideFunction: true, locations: true });
}
