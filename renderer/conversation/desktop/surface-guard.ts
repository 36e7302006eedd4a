/** An editor's view lies over the page, and would cover its pop-ups. It makes way while one of them touches its slot. */

import { create } from "zustand";
import type { DesktopGlobals } from "../../../shared/desktop/index.ts";
import { AsyncMutex, ended } from "../../../shared/index.ts";

/** The attribute of an element over which the desktop lays a view. */
export const NATIVE_SURFACE_SLOT = "data-native-surface-slot";

/** A release must not overtake its hold. */
const requests = new AsyncMutex();

const useHolds = create(() => 0);

/** For views that the page hides by itself. */
export function useIsSlotCovered(): boolean {
  return useHolds((count) => count > 0);
}

function touchesSlot(overlay: Element): boolean {
  const own = overlay.getBoundingClientRect();
  return [...document.querySelectorAll(`[${NATIVE_SURFACE_SLOT}]`)].some((slot) => {
    const other = slot.getBoundingClientRect();
    return (
      Math.min(own.right, other.right) > Math.max(own.left, other.left) &&
      Math.min(own.bottom, other.bottom) > Math.max(own.top, other.top)
    );
  });
}

/** Watches an overlay until the function that it gives is called. */
export function guardNativeSurfaces(overlay: HTMLElement): () => void {
  const control = (globalThis as DesktopGlobals).pptxSurface;
  if (!control) return () => {};
  const overlayToken = crypto.randomUUID();
  const acquire = () => control.invoke({ kind: "acquire-overlay", overlayToken, overlayKind: "popup" });
  const release = () => control.invoke({ kind: "release-overlay", overlayToken });
  let isHeld = false;
  function hold(wanted: boolean) {
    if (wanted === isHeld) return;
    isHeld = wanted;
    useHolds.setState((count) => count + (wanted ? 1 : -1));
    if (control?.mode === "native-view") void ended(requests.run<unknown>(wanted ? acquire : release));
  }
  const look = () => hold(touchesSlot(overlay));
  const resized = new ResizeObserver(look);
  resized.observe(overlay);
  resized.observe(document.body);
  // A pop-up is moved to its place after it has appeared.
  const moved = new MutationObserver(look);
  moved.observe(overlay, { attributeFilter: ["style"] });
  return () => {
    resized.disconnect();
    moved.disconnect();
    hold(false);
  };
}
