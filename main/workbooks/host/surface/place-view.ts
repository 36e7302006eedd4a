import { boundsInWindow, cutoutInWindow } from "../../../editor-surface/index.ts";
import type { XlsxHostedWorkbook } from "../state/hosted.ts";
import { noteSlot } from "./next-view.ts";

export function placeView({ page, view, window, slot, cutouts, visible, reclaiming }: XlsxHostedWorkbook): void {
  // A window of its own is the user's to place.
  if (page.isDestroyed || !view) return;
  const zoom = window.page.zoomFactor;
  if (slot) {
    const bounds = boundsInWindow(slot, zoom);
    view.setBounds(bounds);
    noteSlot(window, bounds);
  }
  view.setCutouts(cutouts.map((cutout) => cutoutInWindow(cutout, zoom)));
  const isShown = visible && !reclaiming;
  if (isShown !== view.isVisible) view.setVisible(isShown);
}
