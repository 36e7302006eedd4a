/**
 * Opens a thread's presentation in an editor. The page only sends the path to the backend, and forwards the backend's
 * attestation to the main process.
 */
import { CodedError } from "../../../shared/index.ts";
import type { SurfaceHandle } from "../../../shared/surfaces/index.ts";
import { callBackend } from "../backend-access/index.ts";
import type { Opening } from "../panel/index.ts";
import { openOwnFile, SurfaceOpenings } from "../surfaces/index.ts";
import { bindDeckTab, findDeckTab, showDeckTab } from "./deck-tabs.ts";
import { control, handleOf, refreshSurfaces, residentHandle, slides } from "./surface-control.ts";
import { t } from "./texts.ts";

async function openPptxArtifact(threadId: string, filePath: string): Promise<SurfaceHandle> {
  const { attestation } = await callBackend("attestPptx", { body: { threadId, filePath } });
  const surface = handleOf(await control({ kind: "open-artifact", attestation }));
  bindDeckTab(threadId, filePath, surface.surfaceId);
  await refreshSurfaces();
  return surface;
}

async function openOwnDeck(threadId: string, path: string): Promise<SurfaceHandle> {
  const surface = await openOwnFile(slides, path);
  if (!surface) throw new CodedError("FILE_GONE", t.gone());
  bindDeckTab(threadId, path, surface.surfaceId);
  return surface;
}

async function residentOrNew(threadId: string, path: string): Promise<SurfaceHandle> {
  await refreshSurfaces();
  const { surfaceId, isOwn } = findDeckTab(threadId, path) ?? {};
  const open = isOwn ? openOwnDeck : openPptxArtifact;
  const surface = residentHandle(surfaceId) ?? (await open(threadId, path));
  await control({ kind: "register-thread", surface, threadId });
  return surface;
}

export const { ensure: ensureSurface, settled: deckSettled, useAttempts } = new SurfaceOpenings(slides, residentOrNew);

interface OpenRequest extends Opening {
  readonly threadId: string;
  readonly filePath: string;
}

/**
 * Opens a presentation beside a thread, which doesn't have to be visible. An error is both shown in the tab and thrown.
 */
export function openPptEditor({ threadId, filePath, ...opening }: OpenRequest): Promise<SurfaceHandle> {
  showDeckTab(threadId, filePath, opening);
  return ensureSurface(threadId, filePath);
}
