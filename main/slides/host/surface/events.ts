/** Reports the events of hosted editors to the surface manager. An editor in a window of its own has none. */
import { isDeepStrictEqual } from "node:util";
import type { DocumentPersistenceChanged, WorkspaceEvent } from "../../../../pptx-runtime/workspace/index.ts";
import { changeDisplay, emitHosted, type HostedEditorDisplay } from "../../../editor-surface/index.ts";
import type { Editor, EditorFile } from "../state/editor.ts";
import type { SlidesHost } from "../state/host.ts";
import type { HostedEditor } from "../state/hosted.ts";
import { accessOf, editorsOfDocument, metricsOf, titleOf } from "../state/lookups.ts";

/**
 * The editor's names for people. A draft has no path, since its folder is only for the program. Recovered work is
 * marked, since another copy of the same deck may be open, too.
 */
export function namesOf(file: EditorFile): Pick<HostedEditorDisplay, "title" | "path"> {
  return {
    title: file.isRecovered ? `${titleOf(file)}（已恢复）` : titleOf(file),
    path: file.untitled ? undefined : file.path,
  };
}

export function refreshHostedDisplay(host: SlidesHost, { hosted }: Editor): void {
  if (!hosted) return;
  const display = currentDisplay(host, hosted);
  if (isDeepStrictEqual(display, hosted.display)) return;
  changeDisplay(hosted, display);
}

/** Updates the editors after a save. An editor whose page has crashed gets no other event. */
export function notePersistence(host: SlidesHost, { documentId, dirty }: DocumentPersistenceChanged): void {
  for (const editor of editorsOfDocument(host, documentId)) {
    // The file contains the recovered work now, whoever has saved it.
    if (!dirty) editor.file = { ...editor.file, isRecovered: false };
    refreshHostedDisplay(host, editor);
  }
}

function currentDisplay(host: SlidesHost, { editor, display }: HostedEditor) {
  const access = metricsOf(host, editor) && accessOf(host, editor);
  const { dirty } = access ? host.workspace.persistenceStatus(access) : display;
  return { ...display, ...namesOf(editor.file), dirty };
}

/** Raises the generation, since the editor has another page or another document. */
export function raiseGeneration(host: SlidesHost, { hosted }: Editor): void {
  if (!hosted) return;
  const { handle, generation: oldGeneration } = hosted.identity;
  const newGeneration = oldGeneration + 1;
  hosted.identity = { handle, generation: newGeneration };
  hosted.rendererState = "loading";
  hosted.aiEditingActive = false;
  hosted.display = currentDisplay(host, hosted);
  emitHosted(hosted, { kind: "binding-changed", oldGeneration, newGeneration, display: hosted.display });
}

export function noteViewReady(host: SlidesHost, editor: Editor): void {
  refreshHostedDisplay(host, editor);
  if (editor.hosted?.rendererState !== "loading") return;
  editor.hosted.rendererState = "ready";
  emitHosted(editor.hosted, { kind: "renderer-ready" });
}

/** Reports that the page couldn't be started, and never had a document. */
export function noteFailedStart({ hosted }: Editor): void {
  if (hosted?.rendererState !== "loading") return;
  hosted.rendererState = "failed-terminal";
  emitHosted(hosted, { kind: "renderer-initialization-failed" });
}

export function noteWorkspaceEvent(host: SlidesHost, editor: Editor, event: WorkspaceEvent): void {
  const { hosted } = editor;
  if (!hosted) return;
  if (event.kind === "ai-editing-changed") hosted.aiEditingActive = event.payload.active;
  if (event.kind === "ai-editing-changed" || event.kind === "mcp-activity") hosted.lastActivityAt = Date.now();
  refreshHostedDisplay(host, editor);
}
