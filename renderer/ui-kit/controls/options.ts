import type { ReactNode } from "react";
import type { IconName } from "../icons/icon-table.ts";

export interface Option<Value> {
  readonly value: Value;
  readonly label: string;
  readonly icon?: IconName;
  /** Drawn in a list in place of the label: a font's name in that font, a sample of a dash. */
  readonly preview?: ReactNode;
  readonly disabled?: boolean;
}

/** The next option that can be chosen, going round; −1 if there is none. */
export function nextEnabledOptionIndex(
  options: readonly { readonly disabled?: boolean }[],
  from: number,
  step: 1 | -1,
): number {
  let index = from;
  for (const _ of options) {
    index = (index + step + options.length) % options.length;
    if (!options[index]?.disabled) return index;
  }
  return -1;
}
