/**
 * Regular expressions in formulas. With the browser's own implementation, a short pattern can take years and block the
 * program. Patterns that may be slow use another implementation, which takes linear time but supports neither
 * lookaround nor back references.
 */
import {
  ArrayValueObject,
  type BaseFunction,
  type BaseValueObject,
  BooleanValueObject,
  ErrorType,
  ErrorValueObject,
  StringValueObject,
} from "@univerjs/engine-formula";
import { RE2JS } from "re2js";
import { corrected } from "./corrected-functions.ts";
import { firstValue, textOf } from "./values.ts";

/** The most steps for the browser's implementation, about a tenth of a second. */
const MAX_STEPS = 1e7;

/**
 * Estimates the worst case: each repetition tries every length at every position, and each alternative doubles the
 * steps.
 */
function isQuick(pattern: string, text: string): boolean {
  const repetitions = pattern.match(/[*+{]/g)?.length ?? 0;
  const choices = pattern.match(/[|?]/g)?.length ?? 0;
  const isNested = /\)[*+{]/.test(pattern);
  const length = text.length + 1;
  return (isNested ? 2 ** length : 1) * length ** (repetitions + 1) * 2 ** choices <= MAX_STEPS;
}

/** Compiles a pattern. Escapes such as \- and \@ are only valid without the Unicode flag, so that is tried next. */
function compiled(pattern: string, flags: string): RegExp {
  try {
    return new RegExp(pattern, `${flags}u`);
  } catch {
    return new RegExp(pattern, flags);
  }
}

const steady = (pattern: string, flags = 0) => RE2JS.compile(RE2JS.translateRegExp(pattern), flags);

/** Tests a text. Throws if the pattern is invalid, or can't be applied to this text in reasonable time. */
export function testPattern(pattern: string, text: string, ignoresCase: boolean): boolean {
  const own = compiled(pattern, ignoresCase ? "i" : "");
  if (isQuick(pattern, text)) return own.test(text);
  return steady(pattern, ignoresCase ? RE2JS.CASE_INSENSITIVE : 0)
    .matcher(text)
    .find();
}

type Find = (pattern: RE2JS, text: string, ...more: string[]) => BaseValueObject;

function extract(pattern: RE2JS, text: string): BaseValueObject {
  const matcher = pattern.matcher(text);
  if (!matcher.find()) return ErrorValueObject.create(ErrorType.NA);
  const groups = Array.from({ length: matcher.groupCount() }, (_, at) => matcher.group(at + 1) ?? "");
  const [first = matcher.group() ?? "", ...others] = groups;
  if (others.length === 0) return StringValueObject.create(first);
  return ArrayValueObject.create({
    calculateValueList: [groups.map((group) => StringValueObject.create(group))],
    rowCount: 1,
    columnCount: groups.length,
    unitId: "",
    sheetId: "",
    row: 0,
    column: 0,
  });
}

const steadily = (find: Find) => (own: BaseFunction) =>
  corrected(own, (calculate) => (...given) => {
    const values = given.map((value) => firstValue(value));
    const [text = "", pattern = "", ...more] = values.map(textOf);
    if (values.some((value) => value.isError()) || isQuick(pattern, text)) return calculate(...given);
    try {
      return find(steady(pattern), text, ...more);
    } catch {
      return ErrorValueObject.create(ErrorType.VALUE);
    }
  });

/** The engine's own functions for regular expressions, with other computations. */
export const PATTERN_FUNCTIONS = [
  { name: "REGEXMATCH", correct: steadily((pattern, text) => BooleanValueObject.create(pattern.matcher(text).find())) },
  { name: "REGEXEXTRACT", correct: steadily(extract) },
  {
    name: "REGEXREPLACE",
    correct: steadily((pattern, text, replacement = "") =>
      StringValueObject.create(pattern.matcher(text).replaceAll(replacement)),
    ),
  },
];
