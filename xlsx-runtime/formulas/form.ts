/**
 * Checks the syntax of formulas. Spreadsheet programs refuse a file with a single invalid one. Unknown functions and
 * names are allowed here.
 */
import { ARGUMENT_COUNTS } from "./argument-counts.ts";
import { rewriteCode, splitFormulaText } from "./segments.ts";
import { quoteSheets } from "./tokens.ts";

/**
 * The first error in a formula. `sign` is missing, superfluous, in the wrong place, or lacks an operand. Otherwise, a
 * function has too few or too many arguments, or the formula refers to another workbook. Files have numbers instead of
 * the names of such workbooks.
 */
export interface FormulaFault {
  readonly kind:
    | "open text"
    | "missing"
    | "too many"
    | "foreign"
    | "no value"
    | "no operator"
    | "ends early"
    | "few arguments"
    | "many arguments"
    | "other workbook";
  readonly sign: string;
}

/** The punctuation of Chinese keyboards, and other characters that only look like operators. */
const FOREIGN = String.raw`×÷−≤≥≠\u3000-\u3002\uFF01-\uFF0F\uFF1A-\uFF20\uFF3B-\uFF40\uFF5B-\uFF5E“”‘’`;
const ERROR = String.raw`#(?:N\/A|DIV\/0!|GETTING_DATA|[A-Z]+[!?])`;
const NUMBER = String.raw`(?:\d+\.?\d*|\.\d+)(?:[eE][-+]?\d+)?(?![\p{L}\p{N}_.!])`;
/** Matches names, references and sheet names, with the workbook if there is one. */
const WORD = String.raw`(?:'(?:[^']|'')*'|\[[^\]]*\]|${ERROR}|[^\s"'()[\]{},;:%@#+\-*/^&=<>${FOREIGN}])+`;
const TOKEN = new RegExp(
  String.raw`(?<space>\s+)|(?<number>${NUMBER})|(?<word>${WORD})|(?<infix><[>=]|>=|[*/^&=<>:])|[^]`,
  "gu",
);

/** The name of another workbook, with its folder if there is one. */
const NAMED_WORKBOOK = /^[^![]*\[(?!\d+\])([^\]]+)\][^\]]*!/;

interface Group {
  readonly kind: "call" | "brackets" | "array";
  /** The function's name before the bracket. */
  readonly name: string;
  commas: number;
}

/** The kind of the last token. Only references can be joined by a space or a comma. */
type Last = "reference" | "constant" | "operator" | "comma" | "opening";

/** Caches valid formulas. A column usually has the same one in every row, apart from the row numbers. */
const soundShapes = new Set<string>();
const MAX_SHAPES = 5000;

export function formulaFault(formula: string): FormulaFault | undefined {
  const shape = formula.replace(/\d+/g, "1");
  if (soundShapes.has(shape)) return undefined;
  const fault = findFault(quoteSheets(formula));
  if (fault) return fault;
  if (soundShapes.size >= MAX_SHAPES) soundShapes.clear();
  soundShapes.add(shape);
  return undefined;
}

function findFault(formula: string): FormulaFault | undefined {
  const groups: Group[] = [];
  let last = "operator" as Last;
  let sign = "=";
  let isApart = false;
  const isOperand = () => last === "reference" || last === "constant";
  const fault = (kind: FormulaFault["kind"], of = sign): FormulaFault => ({ kind, sign: of });
  const closerOf = (group: Group | undefined) => (group?.kind === "array" ? "}" : ")");
  const open = (kind: Group["kind"], name = "") => groups.push({ kind, name, commas: 0 });

  function operand(next: "reference" | "constant", text: string): FormulaFault | undefined {
    const isJoined = isOperand() && !(isApart && last === "reference" && next === "reference");
    if (isJoined) return fault("no operator", text);
    last = next;
    return undefined;
  }

  function take(token: string, kinds: Readonly<Record<string, string | undefined>>): FormulaFault | undefined {
    const group = groups.at(-1);
    if (kinds.number !== undefined) return operand("constant", token);
    const [, workbook] = NAMED_WORKBOOK.exec(token) ?? [];
    if (workbook !== undefined) return fault("other workbook", workbook);
    // Only the name of a sheet can begin with a digit, such as 2024.
    if (kinds.word !== undefined)
      return /^[\d.]+[^\d.!]/.test(token) && !token.includes("!")
        ? fault("no operator", token)
        : operand("reference", token);
    if (kinds.infix !== undefined || token === "%" || token === "#") {
      if (!isOperand()) return fault("no value", token);
      if (kinds.infix !== undefined) last = "operator";
      return undefined;
    }
    switch (token) {
      case "+":
      case "-":
      case "@":
        last = "operator";
        return undefined;
      case "(":
        if (last === "constant") return fault("no operator", token);
        if (last === "reference") open("call", sign);
        else open("brackets");
        last = "opening";
        return undefined;
      case "{":
        if (isOperand()) return fault("no operator", token);
        open("array");
        last = "opening";
        return undefined;
      case ")":
      case "}": {
        if (!group) return fault("too many", token);
        if (closerOf(group) !== token) return fault("missing", closerOf(group));
        // Empty brackets are valid only after a function.
        if (!isOperand() && (group.kind !== "call" || last === "operator")) return fault("no value", token);
        const miscounted = argumentFault(group, last === "opening" ? 0 : group.commas + 1);
        if (miscounted) return miscounted;
        groups.pop();
        last = "reference";
        return undefined;
      }
      case ",":
        if (group?.kind === "call" ? last === "operator" : !isOperand()) return fault("no value", token);
        if (group?.kind !== "call" && group?.kind !== "array" && last === "constant") return fault("foreign", token);
        if (group) group.commas++;
        last = "comma";
        return undefined;
      case ";":
        if (group?.kind !== "array") return fault("foreign", token);
        if (!isOperand()) return fault("no value", token);
        last = "comma";
        return undefined;
      case '"':
        return fault("open text", token);
      case "'":
      case "[":
        return fault("missing", token === "[" ? "]" : token);
      default:
        return fault("foreign", token);
    }
  }

  for (const [at, segment] of splitFormulaText(formula.replace(/^=/, "")).entries()) {
    if (at % 2 === 1) {
      // A structured reference follows the name of its table, or is used alone.
      const found = segment.startsWith("[")
        ? last === "reference" && !isApart
          ? undefined
          : operand("reference", segment)
        : operand("constant", segment);
      if (found) return found;
      [sign, isApart] = [segment, false];
      continue;
    }
    for (const { 0: token, groups: kinds = {} } of segment.matchAll(TOKEN)) {
      if (kinds.space !== undefined) {
        isApart = true;
        continue;
      }
      const found = take(token, kinds);
      if (found) return found;
      [sign, isApart] = [token, false];
    }
  }
  const unclosed = groups.at(-1);
  if (last === "operator" || (last === "comma" && unclosed?.kind !== "call")) return fault("ends early");
  return unclosed && fault("missing", closerOf(unclosed));
}

function argumentFault({ kind, name }: Group, count: number): FormulaFault | undefined {
  const takes =
    kind === "call" ? ARGUMENT_COUNTS.get(name.replace(/^(?:_xlfn\.|_xlws\.)+/i, "").toUpperCase()) : undefined;
  if (!takes || (count >= takes.min && count <= takes.max)) return undefined;
  return { kind: count < takes.min ? "few arguments" : "many arguments", sign: name };
}

const CHINESE_SIGN =
  /'(?:[^']|'')*'|[“”＂]([^“”＂"]*)[“”＂"]|[\u3000\uFF01-\uFF0F\uFF1A-\uFF20\uFF3B-\uFF40\uFF5B-\uFF5E]/gu;

/**
 * Corrects a typed or pasted formula: names of sheets get the quotes that they need, characters of a Chinese keyboard
 * are replaced, and missing brackets are added at its end.
 */
export function correctFormula(text: string): string {
  if (!formulaFault(text)) return quoteSheets(text);
  const corrected = rewriteCode(text, (code) =>
    code.replace(CHINESE_SIGN, (found, quoted?: string) => {
      if (found.startsWith("'")) return found;
      if (quoted !== undefined) return `"${quoted}"`;
      return found === "\u3000" ? " " : String.fromCharCode(found.charCodeAt(0) - 0xfee0);
    }),
  );
  let closed = corrected;
  for (let open = corrected.split("(").length - 1; open > 0 && formulaFault(closed)?.sign === ")"; open--)
    closed = `${closed.trimEnd()})`;
  const fault = formulaFault(closed);
  return quoteSheets(fault && !fault.kind.endsWith("arguments") ? corrected : closed);
}

/** Corrects a formula. Undefined if it is still invalid. */
export function soundFormula(text: string): string | undefined {
  const corrected = correctFormula(text);
  return formulaFault(corrected) ? undefined : corrected;
}
