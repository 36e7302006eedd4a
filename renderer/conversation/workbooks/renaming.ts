/** An editor can go on with another file. The tab follows. */
import { renamePreviewTab } from "../panel/index.ts";
import { fileKey } from "../surfaces/index.ts";
import { placeOfSurface, useWorkbookSurfaces } from "./editors.ts";

export function renameWorkbookTab(surfaceId: string, path: string): void {
  const place = placeOfSurface(surfaceId);
  if (!place) return;
  const { key, threadId } = place;
  useWorkbookSurfaces.setState({ [key]: undefined, [fileKey(threadId, path)]: surfaceId });
  renamePreviewTab(threadId, (shown) => fileKey(threadId, shown) === key, path);
}
