import { useState } from "react";
import { clamp } from "../../../shared/index.ts";

interface SizeRule {
  /** The key in the page's local storage. */
  readonly key: string;
  readonly initial: number;
  readonly min: number;
  readonly max: number;
}

/** The size of a pane, as the person last left it. The answer has the form that a `Splitter` takes. */
export function useStoredSize({ key, initial, min, max }: SizeRule) {
  const [value, setValue] = useState(() => clamp(Number(localStorage.getItem(key)) || initial, min, max));
  const onChange = (size: number) => {
    setValue(size);
    localStorage.setItem(key, String(Math.round(size)));
  };
  return { value, min, max, onChange };
}
