/** Files of the person's own beside a thread, for which the backend has no word: the desktop knows them. */
import { isSamePath } from "../../../shared/index.ts";
import type { SurfaceHandle, SurfaceHostSnapshot } from "../../../shared/surfaces/index.ts";
import { stopAll } from "../base/index.ts";
import { invokeDesktopChannel } from "../desktop/index.ts";
import { awaitAskedFile } from "./asked-file.ts";
import { handleOf, isResident, type SurfaceClient } from "./client.ts";

/**
 * An editor can go on with another file: one that its person has opened or saved to there. A tab may name the same file
 * by another path than the main process does, so only a change counts.
 */
export function followFiles(client: SurfaceClient, onMoved: (surfaceId: string, path: string) => void): () => void {
  const files = new Map<string, string>();
  const acts = new AbortController();
  /** Agents change files too, while their person types in this page. */
  let isAway = false;
  const note = ({ type, target }: Event) => {
    if (type !== "blur" || target === window) isAway = type === "blur";
  };
  for (const type of ["blur", "keydown", "pointerdown"])
    window.addEventListener(type, note, { capture: true, signal: acts.signal });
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
  return stopAll([client.useHost.subscribe(look), () => acts.abort()]);
}

/** Nothing when the file has gone, or the desktop has forgotten it. */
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
