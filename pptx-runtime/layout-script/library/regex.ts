/** Runs regular expressions on an engine without backtracking, so that their cost is known in advance. */
import { RE2JS } from "re2js";
import { errorMessage, getOrCreate } from "../../../shared/index.ts";
import type { Budget } from "../language/budget.ts";
import type { RegexValue } from "../language/values.ts";

const MAX_PATTERN_LENGTH = 400;
/** The engine's own limit, which includes nested repetitions. */
const MAX_REPETITIONS = 1000;
/** The work for compiling. Ignoring the case of a range requires visiting all of its characters. */
const COMPILE_WORK = { perCharacter: 2048, perRepeatedCharacter: 192, perFoldedRange: 262_144 };
/** Matches a property, a class that excludes white space, or a range that may end beyond ASCII. */
const WIDE_RANGE = /\\[pPS]|-(?![\w\]])/g;
const MATCH_WORK = 8;

/** ECMAScript's white space, which unlike the engine's includes the no-break and the ideographic space. */
const SPACES = String.raw`\t-\r \xA0\u1680\u2000-\u200A\u2028\u2029\u202F\u205F\u3000\uFEFF`;
const NON_SPACES = String.raw`\x00-\x08\x0E-\x1F!-\x9F\xA1-\u167F\u1681-\u1FFF\u200B-\u2027\u202A-\u202E\u2030-\u205E\u2060-\u2FFF\u3001-\uFEFE\uFF00-\u{10FFFF}`;
const CLASS_OR_ESCAPE = /\[(?:\\.|[^\]\\])*\]|\\./gs;

const FLAGS = [
  ["i", RE2JS.CASE_INSENSITIVE],
  ["m", RE2JS.MULTILINE],
  ["s", RE2JS.DOTALL],
] as const;

/** The compiled expressions by run. A literal in a loop is a new value each time, but is only compiled once. */
const compiledInRun = new WeakMap<Budget, Map<string, RE2JS>>();

/** Checks a regular expression. Called for every literal in a script, whether or not it is ever used. */
export function admitRegex(pattern: string, flags: string, budget: Budget): void {
  if (pattern.length > MAX_PATTERN_LENGTH)
    throw new Error(`A regular expression may be ${MAX_PATTERN_LENGTH} characters long at most`);
  // The engine would read the set operations of this mode as ordinary characters.
  if (flags.includes("v"))
    throw new Error('The regular-expression flag "v" is not supported in layout scripts; use "u"');
  budget.spend(pattern.length * COMPILE_WORK.perCharacter);
}

export function testRegex(regex: RegexValue, text: string, budget: Budget): boolean {
  const known = getOrCreate(compiledInRun, budget, () => new Map());
  const compiled = getOrCreate(known, `${regex.flags}/${regex.pattern}`, () => compile(regex, budget));
  budget.spend(MATCH_WORK * compiled.programSize() * (text.length + 1));
  return regex.flags.includes("y") ? compiled.matcher(text).lookingAt() : compiled.test(text);
}

function compile({ pattern, flags }: RegexValue, budget: Budget): RE2JS {
  budget.spend(compileWork(pattern, flags));
  const mode = FLAGS.reduce((bits, [letter, bit]) => (flags.includes(letter) ? bits | bit : bits), RE2JS.LOOKBEHINDS);
  try {
    return RE2JS.compile(RE2JS.translateRegExp(pattern.replace(CLASS_OR_ESCAPE, inEngineTerms)), mode);
  } catch (error) {
    const limits = `lookahead, backreferences and more than ${MAX_REPETITIONS} repetitions are not supported`;
    throw new Error(
      `Regular expression /${pattern}/ cannot be used in layout scripts (${limits}): ${errorMessage(error)}`,
    );
  }
}

/** An upper limit for the work of compiling a pattern. A counted repetition is compiled as this many copies. */
function compileWork(pattern: string, flags: string): number {
  const { perCharacter, perRepeatedCharacter, perFoldedRange } = COMPILE_WORK;
  const counts = Array.from(pattern.matchAll(/(\d+),?\}/g), ([, count]) => Math.max(1, Number(count)));
  const copies = counts.reduce((product, count) => Math.min(MAX_REPETITIONS, product * count), 1);
  const mayFold = flags.includes("i") || /\(\?[a-z]/.test(pattern);
  const foldedRanges = mayFold ? (pattern.match(WIDE_RANGE)?.length ?? 0) : 0;
  return pattern.length * (perCharacter + copies * perRepeatedCharacter) + foldedRanges * perFoldedRange;
}

function inEngineTerms(piece: string): string {
  if (piece === "[^]") return "(?s:.)";
  if (piece === "\\s") return `[${SPACES}]`;
  if (piece === "\\S") return `[^${SPACES}]`;
  return piece.replace(/\\./gs, (escaped) => ({ "\\s": SPACES, "\\S": NON_SPACES })[escaped] ?? escaped);
}
