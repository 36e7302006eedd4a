/**
 * Matches texts with wildcards: * stands for any characters and ? for a single one, unless preceded by ~. As a regular
 * expression, a few * can take years with a long text. So each part between them is matched at its first occurrence.
 */
import { BooleanValueObject, StringValueObject } from "@univerjs/engine-formula";
import { escapeRegExp } from "../../shared/index.ts";
import { compareTextValues } from "../../shared/workbook/index.ts";

interface WildcardOptions {
  readonly isWhole?: boolean;
  readonly isCaseSensitive?: boolean;
  readonly anyCharacter?: string;
}

interface TextSpan {
  readonly start: number;
  readonly end: number;
}

/** Returns a function that finds the next match in a text from a position on. */
export function findWildcards(
  wanted: string,
  { isWhole = false, isCaseSensitive = false, anyCharacter = "[^]" }: WildcardOptions = {},
): (text: string, from?: number) => TextSpan | undefined {
  const pieces = [isWhole ? "^" : ""];
  for (const part of wanted.split(/(~[*?~]|[*?])/)) {
    if (part === "*") pieces.push("");
    else pieces.push(pieces.pop() + (part === "?" ? anyCharacter : escapeRegExp(part.replace(/^~(?=[*?~]$)/, ""))));
  }
  const takesRest = pieces.length > 1 && pieces.at(-1) === "";
  if (isWhole) pieces.push(`${pieces.pop()}$`);
  const patterns = pieces.map((piece) => new RegExp(piece, isCaseSensitive ? "g" : "gi"));
  return (text, from = 0) => {
    let start: number | undefined;
    let end = from;
    for (const pattern of patterns) {
      pattern.lastIndex = end;
      const found = pattern.exec(text);
      if (!found) return undefined;
      start ??= found.index;
      end = found.index + found[0].length;
    }
    return { start: start ?? end, end: takesRest ? text.length : end };
  };
}

/** Matches the characters that make a text in a formula a pattern. */
export const WILDCARD = /[*?~]/;

/** Returns a pattern that matches only this text. */
export const patternOf = (text: string) => text.replace(/[*?~]/g, "~$&");

/**
 * Returns a function that gives the position of the first match in a text, or -1. In formulas, ~ disappears before any
 * character, so people write 10~~20 for 10~20.
 */
export function wildcards(wanted: string, options?: WildcardOptions): (text: string) => number {
  const pattern = wanted.replace(/~(?:[*?~]|(.))/gs, (found, plain?: string) => plain ?? found);
  const find = findWildcards(pattern, options);
  return (text) => find(text)?.start ?? -1;
}

type Check = (this: StringValueObject, wanted: string, operator: string) => BooleanValueObject;

const corrected = new WeakSet<object>();

/**
 * Corrects wildcards in the engine's own comparisons, which are used for criteria that aren't computed from column
 * indexes.
 */
export function correctWildcards(): void {
  const { prototype } = StringValueObject;
  if (corrected.has(prototype)) return;
  corrected.add(prototype);
  const check: Check = function (wanted, operator) {
    const text = this.getValue();
    const isFound = wildcards(wanted, { isWhole: true })(text) >= 0;
    if (operator === "=") return BooleanValueObject.create(isFound);
    if (operator === "<>") return BooleanValueObject.create(!isFound);
    const order = compareTextValues(
      text,
      wanted.replace(/~(.)|[*?]/gs, (_, plain?: string) => plain ?? " "),
    );
    return BooleanValueObject.create(operator.startsWith("<") ? order < 0 : isFound || order > 0);
  };
  Reflect.set(prototype, "_checkWildcard", check);
}
