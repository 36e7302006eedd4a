import { boundsInWindow, cutoutInWindow } from "../../editor-surface/index.ts";
import type { XlsxHostedWorkbook } from "../state/hosted.ts";

export function placeView({ page, view, window, slot, cutouts, visible, reclaiming }: XlsxHostedWorkbook): void {
  // A window of its own is the user's to place.
  if (page.isDestroyed || !view) return;
  const zoom = window.page.zoomFactor;
  if (slot) view.setBounds(boundsInWindow(slot, zoom));
  view.setCutouts(cutouts.map((cutout) => cutoutInWindow(cutout, zoom)));
  const isShown = visible && !reclaiming;
  if (isShown !== view.isVisible) view.setVisible(isShown);
}
