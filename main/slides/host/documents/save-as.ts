/** Saving under a name that the user chooses, which is the only way to save an untitled deck. */

import { MAIN_PROCESS_SURFACE, type SaveAsTarget } from "../../../../pptx-runtime/host-services/index.ts";
import type { SaveStatus } from "../../../../pptx-runtime/workspace/index.ts";
import { compact } from "../../../../shared/index.ts";
import { rebindConversationAfterSave } from "../ai/conversation-keys.ts";
import { explain, showError } from "../dialogs/error-box.ts";
import { besideDeck, DECK_FILTERS } from "../files/deck-files.ts";
import { sendPublicApiEvent } from "../messages/outgoing.ts";
import type { Editor } from "../state/editor.ts";
import type { SlidesHost } from "../state/host.ts";
import { accessOf, editorsOfDocument } from "../state/lookups.ts";
import { refreshHostedDisplay } from "../surface/events.ts";

export type SaveAnswer =
  | ({ readonly ok: true } & Pick<SaveStatus, "path" | "sourceRevision" | "revision" | "stateId" | "dirty">)
  /** Without an error, the user cancelled. */
  | { readonly ok: false; readonly error?: string };

/** Fails when the chosen file cannot be had; a failure to write it is answered, in words for the user. */
export async function saveAs(host: SlidesHost, editor: Editor, access: string, name?: string): Promise<SaveAnswer> {
  const target = await chooseSaveTarget(host, editor, name);
  if (!target) return { ok: false };
  return saveTo(host, editor, access, target).catch((error) => ({ ok: false, error: explain(error) }));
}

/** False when the user cancelled, or has been told why it failed. */
export async function saveUntitledForClose(host: SlidesHost, editor: Editor): Promise<boolean> {
  const access = accessOf(host, editor);
  if (access === undefined) return true;
  try {
    const target = await chooseSaveTarget(host, editor);
    return target !== undefined && (await saveTo(host, editor, access, target)).ok;
  } catch (error) {
    await showError(host, "无法保存未命名演示文稿", error, editor.window);
    return false;
  }
}

async function saveTo(host: SlidesHost, editor: Editor, access: string, target: SaveAsTarget | "in-place") {
  const { path, sourceRevision, revision, stateId, dirty } = await write(host, editor, access, target);
  adoptPath(host, editor, path);
  await host.recentFiles.add(path);
  return { ok: true, path, sourceRevision, revision, stateId, dirty } as const;
}

function write({ workspace }: SlidesHost, editor: Editor, access: string, target: SaveAsTarget | "in-place") {
  if (target === "in-place") return workspace.save(access);
  // While its page is dead, an access takes no ordinary Save As.
  const isContained = access === editor.containedAccess;
  return isContained ? workspace.saveCrashRecoveryAs(access, target) : workspace.saveAs(access, target);
}

/** Of the document of a page that has died. False when the user cancelled. */
export async function saveRecoveryCopy(host: SlidesHost, editor: Editor, name?: string): Promise<boolean> {
  const access = editor.containedAccess;
  const target = access && (await chooseSaveTarget(host, editor, name));
  if (!target) return false;
  if (target === "in-place") throw new Error("恢复副本不能覆盖原文件，请另选一个文件名");
  await host.workspace.saveCrashRecoveryAs(access, target);
  return true;
}

const LONGEST_NAME = 60;

/** A deck without a name gets the first words on its first slide, as far as file names can have them. */
function nameByTitle(host: SlidesHost, editor: Editor): string {
  const access = accessOf(host, editor);
  const [slide] = access && !editor.containedAccess ? host.workspace.querySnapshot(access).outlineSlides : [];
  const texts = slide?.elements.flatMap(({ text }) => text?.paragraphs ?? []) ?? [];
  const lines = texts.map(({ runs }) =>
    runs
      .map(({ text }) => text)
      .join("")
      .replace(/[\\/:*?"<>|\p{Cc}]+/gu, " ")
      .trim(),
  );
  return `${lines.find(Boolean)?.slice(0, LONGEST_NAME).trim() ?? "演示文稿"}.pptx`;
}

/** The caller hands the target's lease to the workspace. The deck's own file has a lease already. */
async function chooseSaveTarget(
  host: SlidesHost,
  editor: Editor,
  name?: string,
): Promise<SaveAsTarget | "in-place" | undefined> {
  const suggested = editor.file.untitled ? nameByTitle(host, editor) : name;
  const options = { title: "演示文稿另存为", filters: DECK_FILTERS, defaultPath: besideDeck(editor, suggested) };
  const chosen = await host.dialogs.showSaveDialog(options, editor.window);
  if (chosen === undefined) return undefined;
  const { identity, expectedStamp } = await host.source.identifySaveTarget(chosen);
  const { canonicalPath: targetPath, key: targetKey } = identity;
  if (targetPath === editor.file.path) return "in-place";
  const owner = { processId: process.pid, surface: MAIN_PROCESS_SURFACE, actorId: editor.actor.actorId };
  return compact({ targetPath, targetKey, targetLease: await host.ownership.acquire(targetKey, owner), expectedStamp });
}

/** A document has moved to another file, and every editor that shows it follows. */
export function synchronizeSavedPath(host: SlidesHost, documentId: string): void {
  const path = host.workspace.documentPath(documentId);
  if (path !== undefined) for (const editor of editorsOfDocument(host, documentId)) adoptPath(host, editor, path);
}

function adoptPath(host: SlidesHost, editor: Editor, path: string): void {
  if (editor.file.path === path) return;
  const before = editor.file;
  editor.file = { path, untitled: false };
  rebindConversationAfterSave(host, editor, before);
  sendPublicApiEvent(host, editor, "onRenamed", path);
  refreshHostedDisplay(host, editor);
}
