import { useEffect, useEffectEvent, useRef } from "react";
import type { AudienceDirection } from "../../../pptx-runtime/contract/index.ts";

// biome-ignore format: by direction
const DIRECTIONS = new Map<string, AudienceDirection>([
  ...["arrowright", "arrowdown", "pagedown", " ", "enter", "n"].map((key) => [key, "next"] as const),
  ...["arrowleft", "arrowup", "pageup", "backspace", "p"].map((key) => [key, "prev"] as const),
  ["escape", "exit"],
]);

interface ShowKeys {
  readonly go: (direction: AudienceDirection) => void;
  /** The effects of other keys, by their names in lower case. "mod+" before a name means Ctrl or Cmd. */
  readonly others?: Readonly<Record<string, () => void>>;
  /** Goes to the slide whose number was typed before Enter. */
  readonly goTo?: (slideNumber: number) => void;
}

/** Handles the keys of a show. None of them reaches the editor. */
export function useShowKeys({ go, others = {}, goTo }: ShowKeys): void {
  const typed = useRef("");
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    event.stopPropagation();
    const key = event.key.toLowerCase();
    const pressesButton = event.target instanceof HTMLButtonElement && (key === "enter" || key === " ");
    if (key === "tab" || pressesButton || event.altKey) return;
    const isCombined = event.ctrlKey || event.metaKey;
    const other = others[isCombined ? `mod+${key}` : key];
    if (isCombined && !other) return;
    event.preventDefault();
    if (isCombined) return other?.();
    const digits = typed.current;
    typed.current = /^\d$/.test(key) ? digits + key : "";
    if (key === "enter" && digits && goTo) return goTo(Number(digits));
    const direction = DIRECTIONS.get(key);
    if (direction) go(direction);
    else other?.();
  });
  useEffect(() => {
    addEventListener("keydown", onKeyDown, true);
    return () => removeEventListener("keydown", onKeyDown, true);
  }, []);
}
