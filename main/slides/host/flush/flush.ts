/**
 * Flushes pages. A page may have edits that the workspace hasn't received, such as text that is being typed or an
 * object that is being dragged. Before an operation on the whole document, the page is asked to send them, and must
 * prove that it has.
 */
import { ended, errorCode, errorMessage, isOneOf } from "../../../../shared/index.ts";
import { sendInternalEvent } from "../messages/outgoing.ts";
import type { Editor } from "../state/editor.ts";
import type { SlidesHost } from "../state/host.ts";
import { logHost } from "../state/log.ts";
import { editorsOfDocument } from "../state/lookups.ts";
import { FLUSH_TIMEOUT_MS, FlushTimeoutError, RendererFlushHandshake } from "./handshake.ts";

/** The reasons for a flush after which the page must also confirm that it has released the document. */
const DETACHING_REASONS = ["view-close", "document-switch"] as const;
const LIFECYCLE_REASONS = ["quiesce", ...DETACHING_REASONS] as const;
/** The reasons for which a page without unsent edits needn't answer. */
const LEAVING_REASONS = ["quiesce", "view-close"] as const;

/**
 * The time limit of a flush before a close or a quit. A page that is only busy would lose what was typed last, and
 * there is no later flush.
 */
const LAST_FLUSH_TIMEOUT_MS = 15_000;

type FlushReason = "save" | "save-as" | "export" | "presenter" | (typeof LIFECYCLE_REASONS)[number];

/**
 * Flushes an editor's page. The flushes of a page run one after another, so a close right after a save isn't refused.
 */
export function flushEditor(host: SlidesHost, editor: Editor, reason: FlushReason): Promise<void> {
  return editor.flushTurn.run(() => flush(host, editor, reason));
}

/** Flushes all editors of a document, before it is read or saved by something other than an editor. */
export async function flushDocumentDrafts(host: SlidesHost, documentId: string): Promise<void> {
  for (const editor of editorsOfDocument(host, documentId)) {
    if (couldBeTypedIn(editor)) await flushEditor(host, editor, "save");
  }
}

/**
 * Whether a page can have unsent edits. It can't if it was never shown or hasn't shown its document yet. Such a page is
 * busy with its first layout, and would answer late.
 */
function couldBeTypedIn({ hosted, hasShownDocument }: Editor): boolean {
  return hasShownDocument && (!hosted || (hosted.slot !== undefined && hosted.rendererState !== "loading"));
}

async function flush(host: SlidesHost, editor: Editor, reason: FlushReason): Promise<void> {
  if (isOneOf(reason, LEAVING_REASONS) && !couldBeTypedIn(editor)) return;
  const reservation = await reserve(host, editor, reason);
  if (!reservation) return;
  const { token: handle, expectedRevision } = reservation;
  const detaches = isOneOf(reason, DETACHING_REASONS);
  const isLast = isOneOf(reason, LIFECYCLE_REASONS);
  const timeoutMs = isLast ? LAST_FLUSH_TIMEOUT_MS : FLUSH_TIMEOUT_MS;
  const handshake = new RendererFlushHandshake(handle, editor.viewEpoch, detaches, timeoutMs);
  editor.flush = handshake;
  try {
    const request = { handle, expectedRevision, reason: detaches ? "close" : reason } as const;
    if (!sendInternalEvent(host, editor, "beginRendererFlush", request)) {
      throw new Error("The renderer flush View is no longer available");
    }
    // The workspace's time limit is longer than that of the handshake, so a page that doesn't respond always causes the
    // same error.
    await Promise.all([handshake.done, host.workspace.waitRendererFlush(handle, 2 * timeoutMs)]);
  } catch (error) {
    handshake.fail(error);
    sendInternalEvent(host, editor, "cancelRendererFlush", { handle });
    await ended(host.workspace.cancelRendererFlush(handle, errorMessage(error)));
    // Otherwise a page that doesn't respond would prevent every close and every quit.
    if (error instanceof FlushTimeoutError && isLast) editor.containCrash();
    throw error;
  } finally {
    editor.flush = undefined;
  }
}

/**
 * Begins a flush. Undefined if the page can't have unsent text. A save always needs a flush, since it must not leave
 * out any edit.
 */
async function reserve(host: SlidesHost, editor: Editor, reason: FlushReason) {
  const viewToken = host.registry.getForHost(editor.id)?.viewToken;
  if (viewToken === undefined || editor.role === "audience") return undefined;
  try {
    return await host.workspace.beginRendererFlush(viewToken, reason);
  } catch (error) {
    const code = errorCode(error);
    if (!isOneOf(reason, LIFECYCLE_REASONS) || !isOneOf(code, ["ACCESS_CLOSING", "VIEW_NOT_FOUND"])) throw error;
    logHost(`flush skipped webContents=${editor.id} reason=${reason} code=${code}`, "WARN");
    return undefined;
  }
}
