/** Saves a deck to a file that the person chooses. An untitled deck can only be saved in this way. */
import { stat } from "node:fs/promises";
import { basename, join, parse } from "node:path";
import { MAIN_PROCESS_SURFACE, type SaveAsTarget, unlessMissing } from "../../../../machine/index.ts";
import { type SaveStatus, SlidesWorkspaceError } from "../../../../pptx-runtime/workspace/index.ts";
import { compact, errorCode, errorMessage } from "../../../../shared/index.ts";
import { rebindConversationAfterSave } from "../ai/conversation-keys.ts";
import { saveWithoutAsking } from "../autosave/autosave.ts";
import { putEarlierBack } from "../autosave/earlier-version.ts";
import { explain } from "../dialogs/error-box.ts";
import { besideDeck, DECK_FILTERS } from "../files/deck-files.ts";
import { sendPublicApiEvent } from "../messages/outgoing.ts";
import type { Editor } from "../state/editor.ts";
import type { SlidesHost } from "../state/host.ts";
import { logHost } from "../state/log.ts";
import { accessOf, editorsOfDocument, metricsOf } from "../state/lookups.ts";
import { refreshHostedDisplay } from "../surface/events.ts";

interface SaveAsRequest {
  /** The suggested name. An untitled deck doesn't need one, since it is named after its first words. */
  readonly name?: string | undefined;
  readonly title?: string;
}

export type SaveAnswer =
  | ({
      readonly ok: true;
      /** Whether an agent is working on the document. Its changes are saved when it has finished, too. */
      readonly besideAgent: boolean;
      /** Whether the document's earlier file was restored, because only autosave had changed it. */
      readonly oldFileRestored: boolean;
    } & Pick<SaveStatus, "path" | "sourceRevision" | "revision" | "stateId" | "dirty">)
  /** A failed save. Without an error, the person cancelled. */
  | { readonly ok: false; readonly error?: string };

/**
 * Asks for a file and saves the document there. Throws if that file can't be used. If the person hasn't chosen this
 * command, the picker's title tells why another file is needed.
 */
export async function saveAs(
  host: SlidesHost,
  editor: Editor,
  access: string,
  request: SaveAsRequest = {},
): Promise<SaveAnswer> {
  const target = await chooseSaveTarget(host, editor, request);
  return target ? saveTo(host, editor, access, target) : { ok: false };
}

/** Saves the document to its own file, whose present content the person has agreed to replace. */
export function saveInPlace(host: SlidesHost, editor: Editor, access: string): Promise<SaveAnswer> {
  return saveTo(host, editor, access, "in-place");
}

/**
 * Saves the document. Undefined if another program has just written the file, of which the person must be told first.
 */
export async function saveIfUnchanged(
  host: SlidesHost,
  editor: Editor,
  access: string,
): Promise<SaveAnswer | undefined> {
  return saveTo(host, editor, access, "unchanged").catch((error) => {
    if (errorCode(error) !== "EXTERNAL_MODIFICATION") throw error;
    return undefined;
  });
}

/** How the deck's own file is written: in any case, or only if it is unchanged. */
type Place = "in-place" | "unchanged";

/**
 * Saves the document. If the file can't be written, the result contains a message for the person. If the document is in
 * use, this throws, since the page has its own message for that.
 */
async function saveTo(
  host: SlidesHost,
  editor: Editor,
  access: string,
  target: SaveAsTarget | Place,
): Promise<SaveAnswer> {
  try {
    const isHeld = host.workspace.isHeldByRun(access);
    const { path, sourceRevision, revision, stateId, dirty } = await write(host, editor, access, target);
    const besideAgent = isHeld && dirty;
    if (besideAgent) saveAfterRun(host, editor, access);
    adoptPath(host, editor, path);
    const documentId = typeof target === "object" ? metricsOf(host, editor)?.documentId : undefined;
    const oldFileRestored = documentId !== undefined && (await putEarlierBack(host, editor, documentId));
    return { ok: true, besideAgent, oldFileRestored, path, sourceRevision, revision, stateId, dirty };
  } catch (error) {
    const isOvertaken = target === "unchanged" && errorCode(error) === "EXTERNAL_MODIFICATION";
    if (error instanceof SlidesWorkspaceError || isOvertaken) throw error;
    logHost(`save failed: ${errorMessage(error)}`, "WARN");
    return { ok: false, error: explain(error) };
  }
}

function saveAfterRun(host: SlidesHost, editor: Editor, access: string): void {
  const saving = host.workspace.untilRunEnds(access).then(() => saveWithoutAsking(host, editor));
  // If this fails, the document is still shown as unsaved.
  saving.catch((error) => logHost(`save after an agent's run failed: ${errorMessage(error)}`, "WARN"));
}

function write({ workspace }: SlidesHost, editor: Editor, access: string, target: SaveAsTarget | Place) {
  // The access of a crashed page can't be saved in the ordinary way.
  const isContained = access === editor.containedAccess;
  if (target === "in-place" || target === "unchanged") {
    const options = { whateverIsThere: true, ifUnchanged: target === "unchanged" };
    return isContained
      ? workspace.saveCrashRecovery(access, options)
      : workspace.save(access, undefined, { ...options, besideRun: true });
  }
  return isContained
    ? workspace.saveCrashRecoveryAs(access, target)
    : workspace.saveAs(access, target, { besideRun: true });
}

/** Saves a copy of a crashed page's document. False if the person cancelled. */
export async function saveRecoveryCopy(host: SlidesHost, editor: Editor, name?: string): Promise<boolean> {
  const access = editor.containedAccess;
  const target = access && (await chooseSaveTarget(host, editor, { name }));
  if (!target) return false;
  if (target === "in-place") throw new Error("恢复副本不能覆盖原文件，请另选一个文件名");
  await host.workspace.saveCrashRecoveryAs(access, target);
  return true;
}

const MAX_NAME_LENGTH = 60;

/**
 * The suggested name of an untitled deck: the first words on its first slide, without characters that file names can't
 * contain.
 */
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
  return `${lines.find(Boolean)?.slice(0, MAX_NAME_LENGTH).trim() ?? "演示文稿"}.pptx`;
}

/** An unused name for a copy beside the deck. */
async function freeName(path: string): Promise<string> {
  const { dir, name, ext } = parse(path);
  for (let count = 1; ; count++) {
    const free = `${name} (${count})${ext}`;
    if (!(await unlessMissing(stat(join(dir, free))))) return free;
  }
}

/**
 * The folder in which the file picker starts. Nothing can be saved beside a protected deck, so it starts where that
 * deck's changes go, if possible.
 */
async function startOfPicker({ savePolicy }: SlidesHost, editor: Editor, suggested?: string): Promise<string> {
  const { path, untitled } = editor.file;
  if (untitled || !savePolicy.isProtectedSource(path)) return besideDeck(editor, suggested ?? (await freeName(path)));
  const folder = await savePolicy.outputFolder(path).catch(() => "");
  return join(folder, basename(suggested ?? path));
}

/**
 * Lets the person choose a file and locks it. The caller passes the lock on to the workspace. The deck's own file is
 * locked already.
 */
async function chooseSaveTarget(
  host: SlidesHost,
  editor: Editor,
  { name, title = "演示文稿另存为" }: SaveAsRequest,
): Promise<SaveAsTarget | "in-place" | undefined> {
  const { path, untitled } = editor.file;
  const suggested = untitled ? nameByTitle(host, editor) : name;
  // A protected deck that belongs to no conversation can't be saved in its own file.
  const needsOtherFile = !untitled && host.savePolicy.lacksWorkspace(path);
  const defaultPath = await startOfPicker(host, editor, suggested);
  const options = { title, filters: DECK_FILTERS, defaultPath };
  const chosen = await host.dialogs.showSaveDialog(options, editor.window);
  if (chosen === undefined) return undefined;
  const { identity, expectedStamp } = await host.source.identifySaveTarget(chosen);
  const { canonicalPath: targetPath, key: targetKey } = identity;
  if (targetPath === path && !needsOtherFile) return "in-place";
  const owner = { processId: process.pid, surface: MAIN_PROCESS_SURFACE, actorId: editor.actor.actorId };
  return compact({ targetPath, targetKey, targetLease: await host.ownership.acquire(targetKey, owner), expectedStamp });
}

/** Updates every editor that shows a document after it was saved to another file. */
export function synchronizeSavedPath(host: SlidesHost, documentId: string): void {
  const path = host.workspace.documentPath(documentId);
  if (path !== undefined) for (const editor of editorsOfDocument(host, documentId)) adoptPath(host, editor, path);
}

function adoptPath(host: SlidesHost, editor: Editor, path: string): void {
  const before = editor.file;
  const hasMoved = before.path !== path;
  if (!hasMoved && !before.isRecovered) return;
  editor.file = { path, untitled: false };
  if (hasMoved) {
    void host.recentFiles.add(path);
    rebindConversationAfterSave(host, editor, before);
    sendPublicApiEvent(host, editor, "onRenamed", path);
  }
  refreshHostedDisplay(host, editor);
}
