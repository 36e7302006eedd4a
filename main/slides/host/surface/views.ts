import { ended, errorMessage, isOneOf } from "../../../../shared/index.ts";
import type { HostedEditorSnapshot } from "../../../../shared/surfaces/index.ts";
import { CLOSE_KEY, isCloseKey } from "../../../base/index.ts";
import { type CrashReason, emitHosted, hostedSnapshot } from "../../../editor-surface/index.ts";
import { admitEditor, type EditorStart, loadEditor, prepareView } from "../editors/admission.ts";
import { reattach } from "../editors/reattach.ts";
import { containAccess, destroyEditor } from "../editors/release.ts";
import { PptxReloadCancelledError } from "../editors/reload-coordinator.ts";
import { menuShortcuts } from "../input/accelerators.ts";
import type { Editor } from "../state/editor.ts";
import type { SlidesHost } from "../state/host.ts";
import { assertNotReclaiming, type HostedEditor } from "../state/hosted.ts";
import { logHost } from "../state/log.ts";
import { accessOf, isLive } from "../state/lookups.ts";
import { noteFailedStart, raiseGeneration } from "./events.ts";
import { placeView } from "./placement.ts";

/**
 * Creates a hidden view, whose page isn't loaded yet. Until it has a slot, it is as large as its window, so that the
 * page can be laid out.
 */
export async function createHostedView(host: SlidesHost, shellKey: string, start: EditorStart) {
  const prepared = await prepareView(host, start);
  const window = host.shellWindows.get(shellKey);
  if (!window || window.isDestroyed) throw new Error("Unknown Shell host window");
  const bounds = { x: 0, y: 0, ...window.contentSize };
  const view = window.createView({ ...prepared.pageOptions, bounds });
  view.drawAhead();
  const { page } = view;
  host.options.fontScale.registerFontScaleView(view);
  // This listener is added before that of the admission, which doesn't know the reason.
  page.on("renderer-gone", ({ reason }) =>
    containCrash(host, editor, isOneOf(reason, ["oom", "killed", "crashed"]) ? reason : "unknown"),
  );
  page.on("destroyed", () => editor.containCrash());
  page.on("input", (input) => {
    if (!editor.hosted) return;
    editor.hosted.lastActivityAt = Date.now();
    if (isCloseKey(input)) emitHosted(editor.hosted, { kind: "close-pressed" });
  });
  const editor: Editor = admitEditor(host, prepared, {
    page,
    window,
    containCrash: () => containCrash(host, editor, "unknown"),
    handOverReload: () => handOverReload(host, editor),
  });
  page.interceptKeys([...menuShortcuts(), CLOSE_KEY]);
  return { editor, view };
}

/** Handles a crash. This is called by the platform's events, where an uncaught error would end the program. */
function containCrash(host: SlidesHost, editor: Editor, reason: CrashReason): void {
  const { hosted } = editor;
  editor.flush?.fail(new Error("The renderer crashed during flush"));
  if (!hosted || !isLive(host, editor) || editor.crashHandling || hosted.recovery !== undefined) return;
  editor.crashHandling = true;
  hosted.containing = contain(host, hosted, reason)
    .catch((error) => logHost(`hosted renderer crash containment failed: ${errorMessage(error)}`, "ERROR"))
    .finally(() => {
      editor.crashHandling = false;
      hosted.containing = undefined;
    });
}

async function contain(host: SlidesHost, hosted: HostedEditor, reason: CrashReason): Promise<void> {
  const { editor } = hosted;
  // A close that is waiting for the person ends first, since an access that is being closed can't be recovered.
  await Promise.allSettled([editor.closing, hosted.close?.ended]);
  // The regular checkpoints leave out the access of a crashed page, and the person may only return to it hours later.
  const access = accessOf(host, editor);
  if (access) await ended(host.workspace.checkpointRecovery(access));
  if (!isLive(host, editor) || host.phase !== "active") return;
  if (await containAccess(host, editor)) return announceContained(hosted, reason);
  noteFailedStart(editor);
  destroyEditor(host, editor);
}

function announceContained(hosted: HostedEditor, reason: CrashReason): void {
  const recovery = `surface-recovery:${hosted.identity.handle}:${hosted.identity.generation}`;
  hosted.recovery = recovery;
  hosted.rendererState = "crash-contained";
  placeView(hosted);
  emitHosted(hosted, { kind: "renderer-crash-contained", reason, recovery });
}

function handOverReload(host: SlidesHost, editor: Editor): void {
  const { hosted } = editor;
  if (!hosted || editor.crashHandling) return;
  logHost(`reload recovery webContents=${editor.id} generation=${hosted.identity.generation}`);
  rebuildHostedEditor(host, hosted).catch((error) => {
    if (error instanceof PptxReloadCancelledError) return;
    logHost(`reload recovery failed: ${errorMessage(error)}`, "ERROR");
    editor.containCrash();
  });
}

/**
 * Gives an editor a new page. This waits while a close, a document switch or a quit is running. Simultaneous calls
 * share one rebuild.
 */
export async function rebuildHostedEditor(host: SlidesHost, hosted: HostedEditor): Promise<HostedEditorSnapshot> {
  assertNotReclaiming(hosted);
  await host.reloads.restore(hosted.editor.id, () => replacePage(host, hosted));
  return hostedSnapshot(hosted);
}

async function replacePage(host: SlidesHost, hosted: HostedEditor): Promise<void> {
  const old = hosted.editor;
  await hosted.containing;
  old.crashHandling = true;
  const { editor, view } = await prepareSuccessor(host, hosted).catch((error) => {
    old.crashHandling = false;
    if (old.containedAccess !== undefined && isLive(host, old)) announceContained(hosted, "unknown");
    throw error;
  });

  // This part is synchronous, so that other code sees either the old page or the new one.
  emitHosted(hosted, { kind: "binding-will-change" });
  delete old.hosted;
  editor.hosted = Object.assign(hosted, { editor, view, recovery: undefined, visible: false, presenting: false });
  placeView(hosted);
  raiseGeneration(host, editor);
  destroyEditor(host, old);

  try {
    await loadEditor(host, editor);
  } catch (error) {
    editor.containCrash();
    throw error;
  }
  if (hosted.recovery !== undefined) throw new Error("The replacement PPTX renderer failed to initialize");
}

/**
 * Prepares the new page. All steps that can fail are here: until they are done, the old page can still be recovered or
 * closed.
 */
async function prepareSuccessor(host: SlidesHost, { editor: old, shellKey }: HostedEditor) {
  await containAccess(host, old);
  const { containedAccess: access, file, actor } = old;
  if (access === undefined) throw new Error("Hosted editor has no recoverable access/view binding");
  const successor = await createHostedView(host, shellKey, { file, resumingAs: actor });
  const { editor } = successor;
  try {
    await reattach(host, editor, access, actor.actorId);
    if (!isLive(host, old)) throw new PptxReloadCancelledError();
    return successor;
  } catch (error) {
    await ended(containAccess(host, editor));
    destroyEditor(host, editor);
    throw error;
  }
}
