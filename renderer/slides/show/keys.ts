import { useEffect, useEffectEvent } from "react";
import type { AudienceDirection } from "../../../pptx-runtime/src/shared/index.ts";

// biome-ignore format: by direction
const DIRECTIONS = new Map<string, AudienceDirection>([
  ...["arrowright", "arrowdown", "pagedown", " ", "enter", "n"].map((key) => [key, "next"] as const),
  ...["arrowleft", "arrowup", "pageup", "backspace", "p"].map((key) => [key, "prev"] as const),
  ["escape", "exit"],
]);

/** During a show no key reaches the editor. `other` gets the keys that name no direction, in lower case. */
export function useShowKeys(go: (direction: AudienceDirection) => void, other?: (key: string) => void): void {
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    event.stopPropagation();
    const key = event.key.toLowerCase();
    const pressesButton = event.target instanceof HTMLButtonElement && (key === "enter" || key === " ");
    if (key === "tab" || pressesButton || event.ctrlKey || event.metaKey || event.altKey) return;
    event.preventDefault();
    const direction = DIRECTIONS.get(key);
    if (direction) go(direction);
    else other?.(key);
  });
  useEffect(() => {
    addEventListener("keydown", onKeyDown, true);
    return () => removeEventListener("keydown", onKeyDown, true);
  }, []);
}
