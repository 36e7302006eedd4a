import { type KeyboardEvent, useState } from "react";
import { isComposing } from "../../ui-kit/index.ts";

/** Scrolls the highlighted row into view. It is that row's `ref`. */
export function keepInView(row: HTMLElement | null): void {
  row?.scrollIntoView({ block: "nearest" });
}

/**
 * Holds which row of a list is highlighted while the focus is in a text field. A new query highlights the first row.
 */
export function useHighlight<Option>(options: readonly Option[], query: string) {
  const count = options.length;
  const [moved, setMoved] = useState({ query, index: 0 });
  const index = moved.query === query && moved.index < count ? moved.index : 0;
  const highlight = (next: number) => setMoved({ query, index: next });
  /** Handles the arrow keys, and returns whether the key was one. */
  function move(key: string): boolean {
    if (count === 0 || (key !== "ArrowDown" && key !== "ArrowUp")) return false;
    highlight((index + (key === "ArrowDown" ? 1 : count - 1)) % count);
    return true;
  }
  /** The key handler for the element that has the focus while the list is open. */
  const keysFor = (choose: (option: Option) => void) => (event: KeyboardEvent) => {
    if (isComposing(event.nativeEvent)) return;
    const option = options[index];
    if (event.key === "Enter" && option) choose(option);
    else if (!move(event.key)) return;
    event.preventDefault();
  };
  return { index, highlight, move, keysFor };
}
