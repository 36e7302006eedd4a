import { type RefObject, useEffect, useState } from "react";
import type { Sheet } from "./sheet.ts";

interface History {
  readonly past: readonly Sheet[];
  readonly sheet: Sheet;
  readonly future: readonly Sheet[];
  /** The cell whose typing made the last step; more typing there joins that step. */
  readonly typedIn?: string | undefined;
}

function undone({ past, sheet, future }: History): History | undefined {
  const previous = past.at(-1);
  return previous && { past: past.slice(0, -1), sheet: previous, future: [sheet, ...future] };
}

function redone({ past, sheet, future: [next, ...future] }: History): History | undefined {
  return next && { past: [...past, sheet], sheet: next, future };
}

/** A sheet with its own undo and redo, for the fields within `area`. */
export function useSheetHistory(initial: Sheet, area: RefObject<HTMLElement | null>) {
  const [history, setHistory] = useState<History>({ past: [], sheet: initial, future: [] });
  useEffect(() => {
    const element = area.current;
    function step(event: InputEvent): void {
      if (!event.inputType.startsWith("history")) return;
      event.preventDefault();
      setHistory((now) => (event.inputType === "historyUndo" ? undone(now) : redone(now)) ?? now);
    }
    element?.addEventListener("beforeinput", step);
    return () => element?.removeEventListener("beforeinput", step);
  }, [area]);
  function change(sheet: Sheet, typedIn?: string): void {
    const joins = typedIn !== undefined && typedIn === history.typedIn;
    setHistory({ past: joins ? history.past : [...history.past, history.sheet], sheet, future: [], typedIn });
  }
  return [history.sheet, change] as const;
}
