/** Replaces references to several sheets at once, as in SUM(Jan:Mar!B2). */
import { sheetsNamed } from "./rewrite.ts";
import { splitFormulaText } from "./segments.ts";
import { qualifierOf, rewriteReferences, sheetPrefix } from "./tokens.ts";

/** Functions that take any number of areas, so that a span can be written as one argument per sheet. */
const TAKES_AREAS =
  `AND AVEDEV AVERAGE AVERAGEA CONCAT COUNT COUNTA DEVSQ GEOMEAN HARMEAN HSTACK KURT MAX MAXA MEDIAN MIN
  MINA OR PRODUCT SKEW SKEW.P STDEV STDEV.P STDEV.S STDEVA STDEVP STDEVPA SUM SUMSQ TEXTJOIN VAR VAR.P VAR.S VARA VARP
  VARPA VSTACK XOR`.split(/\s+/);
/** Functions that take several areas as one argument, a list in brackets. */
const TAKES_LIST =
  `LARGE PERCENTILE PERCENTILE.EXC PERCENTILE.INC QUARTILE QUARTILE.EXC QUARTILE.INC RANK RANK.AVG RANK.EQ
  SMALL`.split(/\s+/);
const SPAN = /:[^!:]+!/;
const QUOTED = /'(?:[^']|'')*'|"(?:[^"]|"")*"/g;

/** Matches the function if its whole argument begins after this text. */
function functionBefore(text: string): string | undefined {
  const code = text.replace(QUOTED, "_").trimEnd();
  if (!/[(,]$/.test(code)) return undefined;
  let depth = 0;
  for (let at = code.length - 1; at >= 0; at--) {
    if (code[at] === ")") depth++;
    else if (code[at] === "(" && depth-- === 0) return /[\p{L}\p{N}_.]*$/u.exec(code.slice(0, at))?.[0];
  }
  return undefined;
}

export const readsSpan = (formula: string) => SPAN.test(formula);

/**
 * Whether a formula refers to this sheet as part of a span of sheets. `sheetNames` has all sheets in the workbook's
 * order.
 */
export function readsWithinSpan(formula: string, sheetName: string, sheetNames: readonly string[]): boolean {
  if (!readsSpan(formula)) return false;
  const sheets = sheetNames.map((from) => ({ from }));
  let isRead = false;
  rewriteReferences(formula, {
    reference(prefix, body) {
      isRead ||=
        prefix.includes(":") && sheetsNamed(qualifierOf(prefix), sheets).some(({ from }) => from === sheetName);
      return prefix + body;
    },
  });
  return isRead;
}

/** A sheet that gets another place in the workbook's order. */
interface SheetMove {
  /** In the order before the move. */
  readonly sheetNames: readonly string[];
  readonly from: number;
  readonly to: number;
}

/**
 * Adjusts spans of sheets when a sheet moves. If it was at one end and moves past the other, it leaves the span: when Jan
 * moves behind Mar, SUM(Jan:Mar!B2) becomes SUM(Feb:Mar!B2).
 */
export function moveSheetInSpans(formula: string, { sheetNames, from, to }: SheetMove): string {
  if (!readsSpan(formula)) return formula;
  const sheets = sheetNames.map((name, place) => ({ from: name, place }));
  const moved = (prefix: string) => {
    const named = prefix.includes(":") ? sheetsNamed(qualifierOf(prefix), sheets) : [];
    const [first, last] = [named[0]?.place, named.at(-1)?.place];
    if (first === undefined || last === undefined || first === last) return prefix;
    const leaves = (from === first && to >= last) || (from === last && to <= first);
    const [start = "", ...others] = named.flatMap(({ from: name, place }) => (place === from ? [] : name));
    return leaves ? sheetPrefix(start, ...others.slice(-1)) : prefix;
  };
  return rewriteReferences(formula, { reference: (prefix, body) => moved(prefix) + body, lonePrefix: moved });
}

/**
 * Replaces spans of sheets for engines that only support single ones. A span that isn't a complete argument has no
 * valid result, and stays unchanged.
 */
export function spellOutSpans(formula: string, sheetNames: readonly string[]): string {
  if (!readsSpan(formula)) return formula;
  const sheets = sheetNames.map((from) => ({ from }));
  let before = "";
  return splitFormulaText(formula)
    .map((segment, place, segments) => {
      const start = before;
      before += segment;
      if (place % 2 === 1) return segment;
      const after = segments.slice(place + 1).join("");
      return rewriteReferences(segment, {
        reference(prefix, body, _, position) {
          const token = prefix + body;
          const named = prefix.includes(":") ? sheetsNamed(qualifierOf(prefix), sheets) : [];
          const taker =
            functionBefore(start + segment.slice(0, position))
              ?.replace(/^_xlfn\./i, "")
              .toUpperCase() ?? "";
          const isWhole = /^\s*[,)]/.test(segment.slice(position + token.length) + after);
          const isList = TAKES_LIST.includes(taker);
          if (named.length === 0 || !isWhole || !(isList || TAKES_AREAS.includes(taker))) return token;
          const areas = named.map(({ from }) => sheetPrefix(from) + body).join(",");
          return isList ? `(${areas})` : areas;
        },
      });
    })
    .join("");
}
