/** Marks the names that LET and LAMBDA declare. Other programs can't open a file without these marks. */
import { rewriteCode } from "./segments.ts";

const MARK = "_xlpm.";
const OPTIONAL_MARK = "_xlop.";
const NAME = String.raw`[\p{L}_\\][\p{L}\p{N}_.]*`;
// The first alternatives match tokens that look like names: sheets, whole columns, errors, numbers and absolute cells.
const TOKEN = new RegExp(
  String.raw`'(?:[^']|'')*'|\$?[A-Z]{1,3}:\$?[A-Z]{1,3}(?![\p{L}\p{N}_.(])|[!#$\d][\p{L}\p{N}_.$/]*?(?![\p{L}\p{N}_.$])|\[(${NAME})\]|(${NAME})(?![\p{L}\p{N}_.!$])(\()?|[(){},]`,
  "giu",
);
const DECLARES = /\b(LET|LAMBDA)\(/i;

/** The scope of a function's parameters: the text between two brackets. */
interface Scope {
  readonly callee: string;
  readonly names: string[];
  argument: number;
  /** The name that LET is declaring. It is only valid after its value. */
  pending?: string;
}

export function markParameters(formula: string): string {
  if (!DECLARES.test(formula)) return formula;
  const scopes: Scope[] = [];
  const open = (callee = "") => scopes.push({ callee: callee.toUpperCase(), names: [], argument: 0 });
  // A function call only refers to a declared name if the spelling is identical: a value named "text" doesn't replace
  // the function TEXT.
  const isDeclared = (name: string, isCall: boolean) =>
    scopes.some(({ names }) => names.some((own) => (isCall ? own === name : own.toLowerCase() === name.toLowerCase())));
  return rewriteCode(formula, (code) =>
    code.replace(TOKEN, (token, optional?: string, plain?: string, call?: string, at = 0) => {
      const [scope, name] = [scopes.at(-1), optional ?? plain];
      if (token === "(" || token === "{") open();
      else if (token === ")" || token === "}") scopes.pop();
      else if (token === "," && scope && ++scope.argument % 2 === 0 && scope.pending) scope.names.push(scope.pending);
      if (name === undefined) return token;
      if (call) {
        const isOwn = isDeclared(name, true);
        open(name.replace(/^_xlfn\./i, ""));
        return isOwn ? MARK + token : token;
      }
      const leads = !name.startsWith("_xl") && /^\s*,/.test(code.slice(at + token.length));
      if (leads && scope?.callee === "LAMBDA") scope.names.push(name);
      else if (leads && scope?.callee === "LET" && scope.argument % 2 === 0) scope.pending = name;
      else if (optional || !isDeclared(name, false)) return token;
      return (optional ? OPTIONAL_MARK : MARK) + name;
    }),
  );
}

const MARKED = new RegExp(String.raw`'(?:[^']|'')*'|_xl(pm|op)\.(${NAME})`, "gu");

export function unmarkParameters(code: string): string {
  return code.replace(MARKED, (token, kind?: string, name = token) => (kind === "op" ? `[${name}]` : name));
}
