/** Stores the position of the main window. */
import type { Rectangle } from "@quorvel/desktop";
import { isPlainRecord } from "../../shared/index.ts";
import type { Preferences } from "./preferences.ts";

export interface WindowPlacement extends Rectangle {
  readonly isMaximized: boolean;
}

/** The window's size at the first start. */
export const FIRST_SIZE = { width: 1440, height: 900 };

/**
 * The window's bounds at the first start, when the size of the display is still unknown. It stays at this position, so
 * there is room for it on a small display too.
 */
export const FIRST_BOUNDS: Rectangle = { x: 64, y: 32, ...FIRST_SIZE };

export function readWindowPlacement(preferences: Preferences): WindowPlacement | undefined {
  const stored = preferences.read("window-placement");
  const { x, y, width, height, isMaximized } = isPlainRecord(stored) ? stored : {};
  if (typeof width !== "number" || typeof height !== "number") return undefined;
  const place = { x: typeof x === "number" ? x : 0, y: typeof y === "number" ? y : 0 };
  return { ...place, width, height, isMaximized: isMaximized === true };
}
