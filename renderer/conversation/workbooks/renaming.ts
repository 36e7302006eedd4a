/** An editor can go on with another file: one that its person has opened or saved to there. The tab follows. */
import { isSamePath } from "../../../shared/index.ts";
import type { SurfaceHostSnapshot } from "../../../shared/surfaces/index.ts";
import { renamePreviewTab } from "../panel/index.ts";
import { fileKey } from "../surfaces/index.ts";
import { placeOfSurface, useWorkbookSurfaces } from "./editors.ts";

/**
 * By the surface, as the main process names them. A tab may name the same file by another path, so only a change
 * counts.
 */
const files = new Map<string, string>();

function rename(surfaceId: string, path: string): void {
  const place = placeOfSurface(surfaceId);
  if (!place) return;
  const { key, threadId } = place;
  useWorkbookSurfaces.setState({ [key]: undefined, [fileKey(threadId, path)]: surfaceId });
  renamePreviewTab(threadId, (shown) => fileKey(threadId, shown) === key, path);
}

export function followFiles(host: SurfaceHostSnapshot | undefined): void {
  for (const { surfaceId, path } of host?.surfaces ?? []) {
    if (path === undefined) continue;
    const before = files.get(surfaceId);
    files.set(surfaceId, path);
    if (before !== undefined && !isSamePath(before, path)) rename(surfaceId, path);
  }
}
