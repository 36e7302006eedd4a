/**
 * Opens and follows files outside the threads' projects. The backend doesn't attest these, but the desktop knows them.
 */
import { isSamePath } from "../../../shared/index.ts";
import type { SurfaceHandle, SurfaceHostSnapshot } from "../../../shared/surfaces/index.ts";
import { stopAll } from "../base/index.ts";
import { invokeDesktopChannel } from "../desktop/index.ts";
import { awaitAskedFile } from "./asked-file.ts";
import { handleOf, isResident, type SurfaceClient } from "./client.ts";

/**
 * Calls `onMoved` when an editor goes on with another file, because the person has opened or saved to one there. A tab
 * may name the file by another path than the main process does, so paths are compared only with the main process's
 * earlier ones.
 */
export function followFiles(client: SurfaceClient, onMoved: (surfaceId: string, path: string) => void): () => void {
  const files = new Map<string, string>();
  const listening = new AbortController();
  /**
   * Whether the person was last active outside this page. While they type here, a changed file is an agent's doing, and
   * must not get the focus.
   */
  let isAway = false;
  const note = ({ type, target }: Event) => {
    if (type !== "blur" || target === window) isAway = type === "blur";
  };
  for (const type of ["blur", "keydown", "pointerdown"])
    window.addEventListener(type, note, { capture: true, signal: listening.signal });
  function look(host: SurfaceHostSnapshot | undefined): void {
    for (const { surfaceId, path } of host?.surfaces ?? []) {
      if (path === undefined) continue;
      const before = files.get(surfaceId);
      files.set(surfaceId, path);
      if (before === undefined || isSamePath(before, path)) continue;
      if (isAway) awaitAskedFile();
      onMoved(surfaceId, path);
    }
  }
  return stopAll([client.useHost.subscribe(look), () => listening.abort()]);
}

/**
 * Opens one of the person's recent files. Returns undefined when the file is gone, or the desktop no longer knows it.
 */
export async function openOwnFile(client: SurfaceClient, path: string): Promise<SurfaceHandle | undefined> {
  const find = () =>
    client.useHost.getState()?.surfaces.find((surface) => isResident(surface) && isSamePath(surface.path ?? "", path));
  const shown = find();
  if (shown) return handleOf(shown);
  if (!(await invokeDesktopChannel("documents.openRecent", { path }))) return undefined;
  await client.refresh();
  const opened = find();
  return opened && handleOf(opened);
}
