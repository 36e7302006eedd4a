/**
 * Recovers from a page that has crashed, doesn't respond or wants to reload. Its document, history and journal are in
 * this process, so they are still there. The window isn't used again: its document is opened in a new window, saved as
 * a copy, or closed.
 */
import { ended } from "../../../../shared/index.ts";
import { showError } from "../dialogs/error-box.ts";
import { ask, RENDERER_STOPPED } from "../dialogs/questions.ts";
import { closeEditorAccess } from "../documents/close.ts";
import { saveRecoveryCopy } from "../documents/save-as.ts";
import { containAccess, destroyEditor } from "../editors/release.ts";
import { PptxReloadCancelledError } from "../editors/reload-coordinator.ts";
import type { Editor } from "../state/editor.ts";
import type { SlidesHost } from "../state/host.ts";
import { logHost } from "../state/log.ts";
import { accessOf, isLive } from "../state/lookups.ts";

export interface WindowRecovery {
  readonly host: SlidesHost;
  readonly editor: Editor;
  /**
   * Opens the recovered access, or else the file, in a new window. With `inPlace`, this has the bounds of the old one.
   */
  reopen(inPlace: boolean): Promise<unknown>;
}

export function containRendererCrash(recovery: WindowRecovery): void {
  const { host, editor } = recovery;
  editor.flush?.fail(new Error("The renderer crashed during flush"));
  handleOnce(recovery, async () => {
    // A close that is waiting for the person ends first, since an access that is being closed can't be recovered.
    if (editor.closing) await ended(editor.closing);
    // The regular checkpoints leave out the access of a crashed page. The question may be open for hours, or the
    // browser may crash, too.
    const access = accessOf(host, editor);
    if (access) await ended(host.workspace.checkpointRecovery(access));
    if (!isLive(host, editor) || host.phase !== "active") return;
    if (await containAccess(host, editor)) await askWhatNext(recovery);
    else destroyEditor(host, editor);
  });
}

/** Replaces the window of a page that wants to reload by a new one, without a question. */
export function handOverReload(recovery: WindowRecovery): void {
  const { host, editor } = recovery;
  const rebuild = async () => {
    await containAccess(host, editor);
    await recovery.reopen(true);
    destroyEditor(host, editor);
  };
  handleOnce(recovery, async () => {
    try {
      await host.reloads.restore(editor.id, rebuild);
    } catch (error) {
      if (error instanceof PptxReloadCancelledError || !isLive(host, editor)) return;
      await showError(host, "无法恢复演示文稿窗口", error, editor.window);
      await askWhatNext(recovery);
    }
  });
}

/**
 * Handles a crash or a reload once. This is called by the platform's events, where an uncaught error would end the
 * program.
 */
function handleOnce({ host, editor }: WindowRecovery, recover: () => Promise<void>): void {
  if (editor.crashHandling || !isLive(host, editor)) return;
  editor.crashHandling = true;
  recover()
    .catch((error) => logHost(`${editor.role} renderer crash recovery failed: ${error}`, "ERROR"))
    .finally(() => {
      editor.crashHandling = false;
    });
}

async function askWhatNext(recovery: WindowRecovery): Promise<void> {
  const { host, editor } = recovery;
  if (editor.containedAccess === undefined) return;
  const close = () => closeEditorAccess(host, editor, "renderer-crashed");
  const ways = {
    reopen: () => tryOrShowError(recovery, "无法重新打开演示文稿", () => recovery.reopen(false).then(() => true)),
    "save-copy": async () =>
      (await tryOrShowError(recovery, "无法保存恢复副本", () => saveRecoveryCopy(host, editor))) && close(),
    close,
  };
  for (;;) {
    const way = await ask(host, RENDERER_STOPPED, editor.window);
    // The box is also closed by a shutdown or a crash of the browser.
    if (!isLive(host, editor) || host.phase !== "active") return;
    if (await ways[way]()) return destroyEditor(host, editor);
  }
}

async function tryOrShowError(
  { host, editor }: WindowRecovery,
  title: string,
  act: () => Promise<boolean>,
): Promise<boolean> {
  try {
    return await act();
  } catch (error) {
    await showError(host, title, error, editor.window);
    return false;
  }
}
