import { parseValue } from "numfmt";
import type { CellScalar } from "../../../shared/workbook/index.ts";

/** What a cell holds once a person has typed this into it. */
export function typedInput(input: string): { readonly formula: string } | { readonly value: CellScalar } {
  if (input.startsWith("=") && input.length > 1) return { formula: input };
  if (input.startsWith("'")) return { value: input.slice(1) };
  if (input === "") return { value: null };
  const parsed = parseValue(input);
  return { value: parsed ? parsed.value : input };
}
