/** A file of a thread gets a surface. The page names the file to the backend only, and passes on what that attests. */
import { create } from "zustand";
import { errorMessage, normalizePath } from "../../../shared/index.ts";
import type { SurfaceHandle } from "../../../shared/surfaces/index.ts";
import { callBackend } from "../backend-access/index.ts";
import type { Opening } from "../panel/index.ts";
import { bindDeckTab, findDeckTab, showDeckTab } from "./deck-tabs.ts";
import { control, handleOf, refreshSurfaces, residentHandle } from "./surface-control.ts";

export type Attempt =
  | { readonly status: "opening"; readonly surface: Promise<SurfaceHandle> }
  | { readonly status: "failed"; readonly error: unknown; readonly message: string };

/** Those under way, and those that failed and have not been tried again. */
export const useAttempts = create<Readonly<Record<string, Attempt | undefined>>>(() => ({}));

export const deckKey = (threadId: string, path: string) => `${threadId}\n${normalizePath(path)}`;

export function isAnyDeckOpening(): boolean {
  return Object.values(useAttempts.getState()).some((attempt) => attempt?.status === "opening");
}

async function openPptxArtifact(threadId: string, filePath: string): Promise<SurfaceHandle> {
  const { attestation } = await callBackend("attestPptx", { body: { threadId, filePath } });
  const surface = handleOf(await control({ kind: "open-artifact", attestation }));
  bindDeckTab(threadId, filePath, surface.surfaceId);
  await refreshSurfaces();
  return surface;
}

async function residentOrNew(threadId: string, path: string): Promise<SurfaceHandle> {
  await refreshSurfaces();
  const surface = residentHandle(findDeckTab(threadId, path)?.surfaceId) ?? (await openPptxArtifact(threadId, path));
  await control({ kind: "register-thread", surface, threadId });
  return surface;
}

/** Callers that come at the same time share one attempt, so that a file never gets two surfaces. */
export function ensureSurface(threadId: string, path: string): Promise<SurfaceHandle> {
  const key = deckKey(threadId, path);
  const running = useAttempts.getState()[key];
  if (running?.status === "opening") return running.surface;
  const surface = residentOrNew(threadId, path);
  useAttempts.setState({ [key]: { status: "opening", surface } });
  surface.then(
    () => useAttempts.setState({ [key]: undefined }),
    (error) => useAttempts.setState({ [key]: { status: "failed", error, message: errorMessage(error) } }),
  );
  return surface;
}

interface OpenRequest extends Opening {
  readonly threadId: string;
  readonly filePath: string;
}

/** The thread need not be on screen. A failure shows in the tab, and is thrown as well. */
export function openPptEditor({ threadId, filePath, ...opening }: OpenRequest): Promise<SurfaceHandle> {
  showDeckTab(threadId, filePath, opening);
  return ensureSurface(threadId, filePath);
}
