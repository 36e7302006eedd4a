/** Moves windows for a show, and back afterwards. */
import type { DesktopWindow, Rectangle, WindowState } from "@quorvel/desktop";

export interface Placement {
  readonly bounds: Rectangle;
  readonly state: WindowState;
}

export function placementOf(window: DesktopWindow): Placement {
  return { bounds: window.normalBounds, state: window.state };
}

/** Places a window, which has to be in its normal state to be moved. */
export async function place(window: DesktopWindow, { bounds, state }: Placement): Promise<void> {
  if (window.isDestroyed) return;
  await window.setState("normal");
  await window.setBounds(bounds);
  if (state !== "normal") await window.setState(state);
}
