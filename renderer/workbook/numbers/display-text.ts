/** Where the grid would show a number otherwise than people know it from their files. */
import { format } from "numfmt";
import { orElse } from "../../../shared/index.ts";
import { chineseDisplay, displayRoundedValue } from "../../../xlsx-runtime/numbers/index.ts";

const FIXED_DECIMALS = /^(#,##)?0\.(0{1,20})(%?)$/;

/** Tiny and huge numbers, which would be written with an exponent. */
export function fixedDecimalDisplay(pattern: string, value: number): string | undefined {
  const [, grouping, decimals = "", percent = ""] = FIXED_DECIMALS.exec(pattern) ?? [];
  if (!decimals || !Number.isFinite(value) || !String(value).includes("e")) return undefined;
  const digits = decimals.length;
  const shown = percent ? value * 100 : value;
  return (
    shown.toLocaleString("en-US", {
      minimumFractionDigits: digits,
      maximumFractionDigits: digits,
      useGrouping: grouping !== undefined,
    }) + percent
  );
}

const SPECIAL_SPACES = /[\u00a0\u2002-\u200a\u202f]/g;

/** Absent when the grid's text is right already. */
export function displayTextOverride(pattern: string, value: string | number, shown: unknown): string | undefined {
  const formatted = orElse(() => format(pattern, value), undefined);
  if (typeof value === "string") {
    const text = formatted ?? value;
    return text === shown ? undefined : text;
  }
  const chinese = chineseDisplay(pattern, value);
  if (chinese !== undefined) return chinese === shown ? undefined : chinese;
  if (formatted === undefined) return undefined;
  if (formatted === "") return shown === "" ? undefined : "";
  const fixed = fixedDecimalDisplay(pattern, value);
  if (fixed !== undefined) return fixed === shown ? undefined : fixed;
  const rounded = displayRoundedValue(pattern, value);
  if (rounded !== undefined && rounded !== value) {
    const text = format(pattern, rounded);
    if (text !== "" && text !== formatted) return text;
  }
  const isPlain = typeof shown === "string" && shown !== formatted && formatted.replace(SPECIAL_SPACES, " ") === shown;
  return isPlain ? formatted : undefined;
}
