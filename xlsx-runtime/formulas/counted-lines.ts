/**
 * Finds rows and columns that formulas name by their number within a range, as in VLOOKUP(A2,Data!A:E,4,0). If rows or
 * columns are inserted there, the number isn't adjusted, and refers to another one.
 */
import { parseArea } from "../../shared/workbook/index.ts";
import { argumentsIn } from "./arguments.ts";
import type { Axis } from "./shifts.ts";
import { qualifierOf } from "./tokens.ts";

interface CountedLine {
  /** The sheet of the range. */
  readonly qualifier: string | undefined;
  readonly axis: Axis;
  readonly index: number;
}

const CALL = /(?<![\p{L}\p{N}_.])(VLOOKUP|HLOOKUP|INDEX)\(/giu;
const REFERENCE = /^\s*((?:'(?:[^']|'')*'|[^'!()]+)!)?([$A-Z\d:]+)\s*$/i;

/** Whether `countedLines` may find something in a formula. This is a quick check for many formulas. */
export const namesLinesByNumber = (formula: string): boolean => formula.search(CALL) >= 0;

/**
 * The rows and columns that a formula names by number. Defined names and tables have to be replaced by their cells
 * before.
 */
export function countedLines(formula: string): CountedLine[] {
  return [...formula.matchAll(CALL)].flatMap(({ 0: call, 1: name = "", index: at }) => {
    const given = argumentsIn(formula.slice(at + call.length));
    const isIndex = name.toUpperCase() === "INDEX";
    const [, prefix, body = ""] = REFERENCE.exec(given[isIndex ? 0 : 1] ?? "") ?? [];
    const area = parseArea(body);
    if (!area) return [];
    const line = (axis: Axis, number = ""): CountedLine | [] => {
      const start = axis === "row" ? area.startRow : area.startColumn;
      const isCounted = /^\s*[1-9]\d*\s*$/.test(number);
      return isCounted ? { qualifier: prefix && qualifierOf(prefix), axis, index: start + Number(number) - 1 } : [];
    };
    if (!isIndex) return line(name.toUpperCase() === "VLOOKUP" ? "column" : "row", given[2]);
    const isOneRow = area.startRow === area.endRow && given.length === 2;
    return isOneRow ? line("column", given[1]) : [line("row", given[1]), line("column", given[2])].flat();
  });
}
