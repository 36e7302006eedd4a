/** Places a workbook's view in its window, and shows or hides it. */
import type { DesktopWindow } from "@quorvel/desktop";
import { ended } from "../../../../shared/index.ts";
import type { SurfaceBounds, SurfaceCutout } from "../../../../shared/surfaces/index.ts";
import { boundsInWindow, type HostedEditorIdentity } from "../../../editor-surface/index.ts";
import { releaseReclaim } from "../reclaim/attempt.ts";
import type { WorkbookHost } from "../state/host.ts";
import { requireHosted, send } from "../state/hosted.ts";
import * as nextView from "./next-view.ts";
import { placeView } from "./place-view.ts";

/** Registers a window. It replaces an earlier one with the same key for workbooks that are opened from then on. */
export function registerShellWindow(host: WorkbookHost, key: string, window: DesktopWindow): void {
  host.shellWindows.set(key, window);
}

/** Prepares a view for a workbook that may soon be opened in this window, probably in the given slot. */
export function prepareNextView(host: WorkbookHost, key: string, slot?: SurfaceBounds): void {
  const window = host.shellWindows.get(key);
  if (!window || host.options.mode !== "embedded") return;
  if (slot) nextView.noteSlot(window, boundsInWindow(slot, window));
  nextView.prepareNextView(host, window, nextView.QUIET_MS.afterSight);
}

export function setHostedBounds(host: WorkbookHost, identity: HostedEditorIdentity, bounds: SurfaceBounds): void {
  const hosted = requireHosted(host, identity);
  hosted.slot = bounds;
  placeView(hosted);
}

export function setHostedVisible(
  host: WorkbookHost,
  identity: HostedEditorIdentity,
  visible: boolean,
  cutouts: readonly SurfaceCutout[],
): void {
  const hosted = requireHosted(host, identity);
  hosted.visible = visible;
  hosted.cutouts = cutouts;
  placeView(hosted);
  if (visible && hosted.reclaiming?.revoked) void ended(releaseReclaim(host, identity));
}

export function focusHostedEditor(host: WorkbookHost, identity: HostedEditorIdentity): void {
  const { page, view, window } = requireHosted(host, identity);
  if (page.isDestroyed) return;
  if (view) page.focus();
  else void window.focus();
}

/** Saves as if the person had pressed the key in the workbook, and not beside it. */
export function pressSave(host: WorkbookHost, identity: HostedEditorIdentity): void {
  send(requireHosted(host, identity), "menuAction", "save");
}
