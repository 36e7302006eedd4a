import type { ReactNode } from "react";
import type { IconName } from "../icons/icon-table.ts";

export interface Option<Value> {
  readonly value: Value;
  readonly label: string;
  readonly icon?: IconName;
  /** Shown in a list instead of the label. Examples are the name of a font in that font, or a dash pattern. */
  readonly preview?: ReactNode;
  readonly disabled?: boolean;
}

/**
 * The index of the next enabled option. After the last one, the search continues with the first. -1 if there is none.
 */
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
