import { type KeyboardEvent, useState } from "react";
import { isComposing } from "../../ui-kit/index.ts";

/** For the `ref` of the highlighted row. */
export function keepInView(row: HTMLElement | null): void {
  row?.scrollIntoView({ block: "nearest" });
}

/** The highlighted row of a list that is worked from a text field. A new query starts at the top. */
export function useHighlight<Option>(options: readonly Option[], query: string) {
  const count = options.length;
  const [moved, setMoved] = useState({ query, index: 0 });
  const index = moved.query === query && moved.index < count ? moved.index : 0;
  const highlight = (next: number) => setMoved({ query, index: next });
  /** Whether the key was an arrow, and so is taken. */
  function move(key: string): boolean {
    if (count === 0 || (key !== "ArrowDown" && key !== "ArrowUp")) return false;
    highlight((index + (key === "ArrowDown" ? 1 : count - 1)) % count);
    return true;
  }
  /** For what holds the focus while the list is open. */
  const keysFor = (choose: (option: Option) => void) => (event: KeyboardEvent) => {
    if (isComposing(event.nativeEvent)) return;
    const option = options[index];
    if (event.key === "Enter" && option) choose(option);
    else if (!move(event.key)) return;
    event.preventDefault();
  };
  return { index, highlight, move, keysFor };
}
