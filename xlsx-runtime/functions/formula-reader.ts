/**
 * Parses formulas into the form that the engine computes: operands and operators in postfix order, with nodes for
 * functions and other parts. The engine's own parser fails on some combinations of signs, brackets and spaces, such as
 * "=2*--3", "=(A1-(A2-1))%" and "=- 5".
 */
import { ALL_IMPLEMENTED_FUNCTIONS_SET, ErrorType, LexerNode, type LexerTreeBuilder } from "@univerjs/engine-formula";
import {
  encloseCells,
  formulaTokens,
  OPERATOR_PRIORITIES,
  RESULTS_OF,
  spellOutSumRanges,
  Unreadable,
} from "../formulas/index.ts";

type Names = NonNullable<Parameters<LexerTreeBuilder["treeBuilder"]>[2]>;
type Part = string | LexerNode;

/** Functions with any number of range arguments. The areas of a union are passed to them as separate arguments. */
const TAKING_AREAS = new Set(
  `AND AVEDEV AVERAGE AVERAGEA COUNT COUNTA DEVSQ GEOMEAN HARMEAN KURT MAX MAXA MEDIAN MIN MINA OR PRODUCT SKEW SKEW.P STDEV
  STDEV.P STDEV.S STDEVA STDEVP STDEVPA SUM SUMSQ VAR VAR.P VAR.S VARA VARP VARPA XOR`.split(/\s+/),
);

const CELL = /^(?:.*!)?\$?[A-Z]{1,3}\$?\d{1,7}$/iu;
const COLUMN = /^(?:.*!)?\$?[A-Z]{1,3}$/iu;
const ELEMENT = /"(?:[^"]|"")*"|[^\s",;{}]+/g;
/** Functions that handle unions themselves. All others get a single list of the union's cells. */
const KNOWING_UNIONS = /^(AREAS|INDEX|RANK(\..*)?)$/i;
/** The engine's name for the function that builds a union. */
const UNION = "CUBE";

function node(token: string, parts: readonly Part[]): LexerNode {
  const made = new LexerNode();
  made.setToken(token);
  for (const part of parts) {
    made.addChildren(part);
    if (part instanceof LexerNode) part.setParent(made);
  }
  return made;
}

const argument = (parts: readonly Part[]) => node("P_1", parts);
const call = (name: string, ...values: readonly Part[][]) => node(name, values.map(argument));

/** One end of a range such as A1:INDEX(...). References there have to be nodes, too. */
function corner(parts: readonly Part[]): Part[] {
  const [only] = parts;
  if (only === undefined || parts.length > 1) throw new Unreadable();
  return [typeof only === "string" ? node(only, []) : asReference(only)];
}

/**
 * A function at the end of a range, as one that returns a cell and not its value. Of the engine's own functions, CHOOSE
 * and INDEX do so: IF(A1,B1,C1) becomes CHOOSE(IF(A1,1,2),B1,C1).
 */
function asReference(end: LexerNode): LexerNode {
  const name = end.getToken().toUpperCase();
  const values = end.getChildren().map((value) => (value instanceof LexerNode ? value.getChildren() : [value]));
  if (name === "XLOOKUP") {
    const [wanted = [], list = [], results = [], , ...modes] = values;
    return call("INDEX", results, [call("XMATCH", wanted, list, ...modes)]);
  }
  const isResult = name in RESULTS_OF && RESULTS_OF[name as keyof typeof RESULTS_OF];
  if (!isResult) return end;
  const results = values.filter((_, at) => isResult(at, values.length));
  const places = values.map((value) => (results.includes(value) ? [String(results.indexOf(value) + 1)] : value));
  return call("CHOOSE", [call(name, ...places)], ...results);
}

/** The areas of a union such as (A1:A3,C1:C3). */
function areasOf(parts: readonly Part[]): Part[][] | undefined {
  const [only] = parts;
  const isUnion = parts.length === 1 && only instanceof LexerNode && only.getToken() === UNION;
  return isUnion
    ? only.getChildren().map((area) => (area instanceof LexerNode ? area.getChildren() : [area]))
    : undefined;
}

/** A number in its shortest form, the only one that the engine accepts. */
const shortest = (written: string) => (Number.isNaN(Number(written)) ? written : String(Number(written)));

/** A parameter of LET or LAMBDA: its name for the engine and, if its value is a function, the node of that function. */
interface Parameter {
  readonly name: string;
  readonly lambda?: { readonly start: number; readonly scope: Scope };
}

type Scope = ReadonlyMap<string, Parameter>;

const isLambda = (part: Part | undefined): part is LexerNode =>
  part instanceof LexerNode && /^LAMBDA$/i.test(part.getToken());

/** The state while a formula and the names in it are parsed. */
interface Reading {
  readonly names?: Names;
  readonly usedNames: Set<string>;
  parameterCount: number;
}

/** Parses a formula. `names` gives the meanings of the workbook's defined names. */
export function readFormula(formula: string, names?: Names): LexerNode | ErrorType.VALUE {
  const reading: Reading = { names, usedNames: new Set(), parameterCount: 0 };
  try {
    const tree = node("R_1", partsOf(spellOutSumRanges(encloseCells(formula)), reading));
    tree.setDefinedNames([...reading.usedNames]);
    return tree;
  } catch (error) {
    if (error instanceof Unreadable) return ErrorType.VALUE;
    throw error;
  }
}

/**
 * Parses a formula or the meaning of a name. `within` has the names that are being resolved, which it must not use
 * again.
 */
function partsOf(formula: string, reading: Reading, within: readonly string[] = []): Part[] {
  const tokens = formulaTokens(formula);
  let at = 0;
  const isNext = (sign: string) => tokens[at]?.text === sign;
  function take(sign: string): boolean {
    const isThere = isNext(sign);
    if (isThere) at++;
    return isThere;
  }
  function need(sign: string): void {
    if (!take(sign)) throw new Unreadable();
  }

  function readExpression(scope: Scope, priority = 1): Part[] {
    const parts = readSigned(scope);
    for (;;) {
      const sign = tokens[at]?.text ?? "";
      const own = OPERATOR_PRIORITIES.get(sign) ?? 0;
      if (own < priority) return parts;
      at++;
      parts.push(...readExpression(scope, own + 1), sign);
    }
  }

  /** Parses an operand with its signs. These bind more closely than powers: -A1^2 is never negative. */
  function readSigned(scope: Scope): Part[] {
    if (take("+")) return readSigned(scope);
    if (take("-")) {
      const parts = readSigned(scope);
      const [only] = parts;
      const isNumber = parts.length === 1 && typeof only === "string" && !Number.isNaN(Number(only));
      return [isNumber ? String(-Number(only)) : node("-", parts)];
    }
    let parts = take("@") ? [call("SINGLE", readReference(scope))] : readReference(scope);
    while (take("%")) parts = [node("%", parts)];
    return parts;
  }

  function readReference(scope: Scope): Part[] {
    let parts = readOperand(scope);
    for (;;) {
      const next = tokens[at];
      if (take(":")) parts = [call(":", corner(parts), corner(readOperand(scope)))];
      else if (take("#")) parts = [call("ANCHORARRAY", parts)];
      else if (next?.isAfterBlank && (next.kind === "word" || next.text === "("))
        parts = [call("INTERSECTION", parts, readReference(scope))];
      else return parts;
    }
  }

  function readOperand(scope: Scope): Part[] {
    const token = tokens[at++];
    if (token?.kind === "text") return [`"${token.text.slice(1, -1).replaceAll('""', '"')}"`];
    if (token?.kind === "number") return [shortest(token.text)];
    if (token?.kind === "array") return [token.text.replace(ELEMENT, shortest)];
    if (token?.kind === "error") return [token.text.toUpperCase()];
    if (token?.kind === "word") {
      const isCall = isNext("(") && !(tokens[at]?.isAfterBlank && CELL.test(token.text));
      return isCall ? [readCall(token.text, scope)] : meaningOf(token.text, scope);
    }
    if (token?.text !== "(") throw new Unreadable();
    const parts = readUnion(scope);
    need(")");
    return parts;
  }

  function readUnion(scope: Scope): Part[] {
    const first = readExpression(scope);
    if (!isNext(",")) return first;
    const areas = [first];
    while (take(",")) areas.push(readExpression(scope));
    return [call(UNION, ...areas)];
  }

  function readArguments(scope: Scope): Part[][] {
    const values: Part[][] = [];
    need("(");
    if (take(")")) return values;
    do values.push(isNext(",") || isNext(")") ? [] : readExpression(scope));
    while (take(","));
    need(")");
    return values;
  }

  function readCall(name: string, scope: Scope): LexerNode {
    if (/^LET$/i.test(name)) return call(name, ...readDeclarations(scope, true));
    const lambda = /^LAMBDA$/i.test(name) ? call(name, ...readDeclarations(scope, false)) : namedLambda(name, scope);
    if (lambda) {
      if (!isNext("(")) return lambda;
      return node(lambda.getToken(), [node("L_1", readArguments(scope).map(argument)), ...lambda.getChildren()]);
    }
    const takesAreas = TAKING_AREAS.has(name.toUpperCase());
    const values = readArguments(scope).flatMap((value) => {
      // An omitted argument counts as 0 in these functions, but the engine would ignore it.
      if (takesAreas && value.length === 0) return [["0"]];
      const areas = areasOf(value);
      if (!areas || KNOWING_UNIONS.test(name)) return [value];
      return takesAreas ? areas : [[call("JOINEDLIST", ...areas)]];
    });
    return call(name, ...values);
  }

  /**
   * Parses the arguments of LET, which have names with values, or of LAMBDA, which has only names, and the final
   * expression.
   */
  function readDeclarations(outer: Scope, haveValues: boolean): Part[][] {
    const scope = new Map(outer);
    const values: Part[][] = [];
    need("(");
    while (tokens[at]?.kind === "word" && tokens[at + 1]?.text === ",") {
      const word = tokens[at]?.text ?? "";
      // Parameters get unique names, since the engine confuses equal ones, as in LET(x,LET(x,1,x+1),x*2).
      const name = `${word}'${++reading.parameterCount}`;
      at += 2;
      values.push([name]);
      const start = at;
      const value = haveValues ? readExpression(scope) : [];
      if (haveValues) {
        values.push(value);
        need(",");
      }
      const lambda = isLambda(value[0]) ? { start, scope: new Map(scope) } : undefined;
      scope.set(word.toLowerCase(), { name, lambda });
    }
    values.push(readExpression(scope));
    need(")");
    return values;
  }

  /** The function to which a name refers, defined by LET or in the workbook. */
  function namedLambda(name: string, scope: Scope): LexerNode | undefined {
    const lambda = scope.get(name.toLowerCase())?.lambda;
    if (!lambda) {
      const [named] = (!ALL_IMPLEMENTED_FUNCTIONS_SET.has(name.toUpperCase()) && meaningOfName(name)) || [];
      return isLambda(named) ? named : undefined;
    }
    const end = at;
    at = lambda.start;
    const [meant] = readExpression(lambda.scope);
    at = end;
    return isLambda(meant) ? meant : undefined;
  }

  const isColumn = (place: number) => tokens[place]?.kind === "word" && COLUMN.test(tokens[place]?.text ?? "");
  /** Whether a word is an end of whole columns such as D:D, which no name D can change. */
  const isOfColumns = (place: number) =>
    isColumn(place) &&
    ((tokens[place + 1]?.text === ":" && isColumn(place + 2)) ||
      (tokens[place - 1]?.text === ":" && isColumn(place - 2)));

  function meaningOf(word: string, scope: Scope): Part[] {
    const parameter = scope.get(word.toLowerCase());
    if (parameter) return [parameter.name];
    if (isOfColumns(at - 1)) return [word];
    if (word.endsWith(ErrorType.REF)) return [ErrorType.REF];
    return meaningOfName(word) ?? [word];
  }

  function meaningOfName(word: string): Part[] | undefined {
    const { names, usedNames } = reading;
    const found = CELL.test(word) || names?.unitId == null ? undefined : names.getValueByName(names.unitId, word);
    if (!found) return undefined;
    const name = word.toLowerCase();
    if (within.includes(name)) return [ErrorType.NAME];
    usedNames.add(word);
    return partsOf(found.formulaOrRefString, reading, [...within, name]);
  }

  // The meaning of a name may be a union without brackets.
  const parts = readUnion(new Map());
  if (at < tokens.length) throw new Unreadable();
  return parts;
}
