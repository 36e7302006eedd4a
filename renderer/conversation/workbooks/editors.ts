/**
 * Opens a thread's workbooks in editors. The page sends the path only to the backend, and passes the backend's
 * attestation on to the main process.
 */
import { z } from "zod";
import type { DesktopGlobals } from "../../../shared/desktop/index.ts";
import { ended, errorCode, isWorkbookPath } from "../../../shared/index.ts";
import type { SurfaceHandle, SurfaceLifecycle, SurfaceSnapshot } from "../../../shared/surfaces/index.ts";
import { BackendError, callBackend } from "../backend-access/index.ts";
import { storedState } from "../base/index.ts";
import { likelyEditorBounds } from "../panel/index.ts";
import {
  describeEditorView,
  fileKey,
  handleOf,
  openOwnFile,
  SurfaceClient,
  SurfaceOpenings,
} from "../surfaces/index.ts";
import { t } from "./texts.ts";

export const workbooks = new SurfaceClient("XLSX", () => {
  const control = (globalThis as DesktopGlobals).xlsxSurface;
  return control?.mode === "embedded" ? control : undefined;
});

describeEditorView(workbooks);

export const { useIsLost: useIsWorkbookControlLost } = workbooks;

/** Whether the file can be edited here. Other files only get a preview. */
export function opensInEditor(path: string): boolean {
  return workbooks.line() !== undefined && isWorkbookPath(path);
}

let isExpected = false;

/**
 * Is called for each file that comes on screen. With the first workbook, the main process prepares an editor in
 * advance.
 */
export function expectWorkbook(path: string): void {
  if (isExpected || !opensInEditor(path)) return;
  isExpected = true;
  const bounds = likelyEditorBounds();
  void ended(workbooks.control({ kind: "expect-document", ...(bounds && { bounds }) }));
}

/** The surface of each open workbook, by `fileKey`. The editors survive a reload of the page. */
export const useWorkbookSurfaces = storedState<Record<string, string | undefined>>(
  "quorvel:workbook-editors",
  z.record(z.string(), z.string().optional()),
  {},
  "sessionStorage",
);

/** The thread to which an editor belongs, and the key of the file for which it was opened. */
export function placeOfSurface(surfaceId: string): { readonly key: string; readonly threadId: string } | undefined {
  const [key] = Object.entries(useWorkbookSurfaces.getState()).find(([, id]) => id === surfaceId) ?? [];
  return key === undefined ? undefined : { key, threadId: key.slice(0, key.indexOf("\n")) };
}

const isOf = (threadId: string) => (key: string) => key.startsWith(`${threadId}\n`);

export function workbooksOf(threadId: string): readonly string[] {
  const surfaces = useWorkbookSurfaces.getState();
  return Object.keys(surfaces)
    .filter(isOf(threadId))
    .flatMap((key) => surfaces[key] ?? []);
}

/** Removes all paths of a thread that was deleted for good. */
export function forgetWorkbooks(threadId: string): void {
  const isForgotten = isOf(threadId);
  const others = Object.entries(useWorkbookSurfaces.getState()).filter(([key]) => !isForgotten(key));
  useWorkbookSurfaces.setState(Object.fromEntries(others), true);
}

const TAKES_THREADS: ReadonlySet<SurfaceLifecycle> = new Set([
  "awaiting-handshake",
  "ready-hidden",
  "active-visible",
  "inactive-hidden",
]);

export const takesThreads = ({ lifecycle }: Pick<SurfaceSnapshot, "lifecycle">) => TAKES_THREADS.has(lifecycle);

async function residentOrNew(threadId: string, path: string): Promise<SurfaceHandle> {
  await workbooks.refresh();
  const surfaceId = useWorkbookSurfaces.getState()[fileKey(threadId, path)];
  const resident = workbooks.residentHandle(surfaceId);
  const surface = workbooks.find(surfaceId);
  if (resident && surface && !takesThreads(surface)) throw new Error(t.busy());
  return register(resident ?? (await openArtifact(threadId, path)), threadId);
}

export const {
  ensure: ensureWorkbook,
  settled: workbookSettled,
  useAttempts,
} = new SurfaceOpenings(workbooks, residentOrNew);

/** Ties an editor to a thread, whose agents then work in it. */
async function register(surface: SurfaceHandle, threadId: string): Promise<SurfaceHandle> {
  try {
    await workbooks.control({ kind: "register-thread", surface, threadId });
    return surface;
  } catch (error) {
    // Loading the file into a new editor gives its surface a new epoch, which may just have happened.
    await workbooks.refresh();
    const current = workbooks.residentHandle(surface.surfaceId);
    if (!current) throw new Error(t.switchedWhileOpening(), { cause: error });
    // The main process hasn't foreseen this failure, so its message isn't worded for people.
    if (current.surfaceEpoch === surface.surfaceEpoch)
      throw errorCode(error) === "CONTROL_REJECTED" ? new Error(t.notBound(), { cause: error }) : error;
    return register(current, threadId);
  }
}

async function openArtifact(threadId: string, filePath: string): Promise<SurfaceHandle> {
  const surface = await attest(threadId, filePath).then(
    async (attestation) => handleOf(await workbooks.control({ kind: "open-artifact", attestation })),
    (refusal) => openOwnWorkbook(filePath, refusal),
  );
  // The editor may have come from another thread.
  const earlier = placeOfSurface(surface.surfaceId);
  if (earlier) useWorkbookSurfaces.setState({ [earlier.key]: undefined });
  useWorkbookSurfaces.setState({ [fileKey(threadId, filePath)]: surface.surfaceId });
  await workbooks.refresh();
  return workbooks.residentHandle(surface.surfaceId) ?? surface;
}

/** Opens a workbook that the person has saved outside the project. Only the desktop can do that. */
async function openOwnWorkbook(path: string, refusal: unknown): Promise<SurfaceHandle> {
  const surface = errorCode(refusal) === "OUTSIDE_PROJECT" ? await openOwnFile(workbooks, path) : undefined;
  if (!surface) throw refusal;
  return surface;
}

async function attest(threadId: string, filePath: string): Promise<string> {
  try {
    return (await callBackend("attestXlsx", { body: { threadId, filePath } })).attestation;
  } catch (error) {
    const isUnexplained = error instanceof BackendError && error.status > 0 && !error.refusal;
    throw isUnexplained ? new Error(t.notAttested({ status: error.status }), { cause: error }) : error;
  }
}
