/** Saving in place and under a new name. The main process writes; the page settles its edits first. */
import type { RenderSlide, SaveResponse } from "../../../pptx-runtime/contract/index.ts";
import { fileNameOf } from "../../../shared/index.ts";
import { defineMessages, toast } from "../../ui-kit/index.ts";
import {
  api,
  applySlides,
  currentSlide,
  type EditorCommand,
  editor,
  findNode,
  setStatus,
  settle,
} from "../editor/index.ts";
import { stepsFinished } from "../history/commands.ts";
import { outsideMasterView } from "../master/index.ts";

const t = defineMessages({
  save: ["保存", "Save"],
  saveAs: ["另存为…", "Save As…"],
  saving: ["正在保存…", "Saving…"],
  appStatusSaved: ["已保存", "Saved"],
  savedBesideAgent: [
    "已保存你的改动。AI 还在编辑，它的改动会在完成后保存。",
    "Your changes are saved. The AI is still editing; its changes are saved when it has finished.",
  ],
  appStatusSavedAs: ["已另存为 {name}", "Saved as {name}"],
  oldFileRestored: [
    "已另存为新文件。自动保存改动过的原文件，已恢复成改动前的样子。",
    "Saved as a new file. AutoSave had changed the old one, which is now as it was before.",
  ],
  appToastSavedToArtifacts: ["演示文稿已保存", "The presentation is saved"],
  appStatusSaveFailed: ["保存失败：{error}", "Could not save: {error}"],
  appErrorCanceled: ["已取消", "cancelled"],
});

type Saved = Extract<SaveResponse, { ok: true }>;

/** Removes the message about the last failed save after a successful one. */
let forgetFailure = () => {};

/** Waits for all edits and for all steps of undo. What is undone right before a save is undone in the file, too. */
async function settleAll(): Promise<void> {
  await stepsFinished();
  await settle();
}

export async function saveDocument(silent = false): Promise<boolean> {
  await settleAll();
  setStatus(t.saving());
  const answer = await outsideMasterView(() => api.save());
  if (answer.ok) {
    adoptSaved(answer);
    if (answer.besideAgent) showSavedBesideAgent();
    else showSaved(t.appStatusSaved());
    if (!silent) toastSaved(answer);
  } else if (!answer.error) setStatus(t.appErrorCanceled());
  else if (silent) setStatus(t.appStatusSaveFailed({ error: answer.error }));
  else showFailure(answer.error);
  return answer.ok;
}

async function saveDocumentAs(): Promise<void> {
  await settleAll();
  const answer = await outsideMasterView(() => api.saveAs(fileNameOf(editor.getState().path) || "presentation.pptx"));
  if (answer.ok) {
    adoptSaved(answer);
    showSaved(t.appStatusSavedAs({ name: fileNameOf(editor.getState().path) }));
    toastSaved(answer);
  } else if (answer.error) showFailure(answer.error);
}

function showFailure(error: string): void {
  const failure = t.appStatusSaveFailed({ error });
  setStatus(failure);
  forgetFailure = toast(failure, { tone: "error" });
}

/** Says that only the person's changes are saved, until the agent's are saved as well. */
function showSavedBesideAgent(): void {
  const status = t.savedBesideAgent();
  setStatus(status);
  const stop = editor.subscribe(({ dirty, status: now }) => {
    if (now === status && dirty) return;
    stop();
    if (now === status) showSaved(t.appStatusSaved());
  });
}

function toastSaved({ besideAgent, oldFileRestored }: Saved): void {
  if (besideAgent) toast(t.savedBesideAgent(), { tone: "success" });
  if (oldFileRestored) toast(t.oldFileRestored(), { tone: "success" });
  else if (!besideAgent) toast(t.appToastSavedToArtifacts(), { tone: "success" });
}

/** Says that the document is saved, until the next change. */
function showSaved(status: string): void {
  setStatus(status);
  const stop = editor.subscribe(({ dirty, status: now }, before) => {
    if (now === status && !(dirty && !before.dirty)) return;
    stop();
    if (now === status) setStatus("");
  });
}

function adoptSaved({ slides, path, dirty, revision }: Saved): void {
  forgetFailure();
  // An edit made during the save is newer than the answer, and keeps the document dirty.
  const isCurrent = revision >= editor.getState().revision;
  if (slides && isCurrent) showSavedSlides(slides);
  editor.setState({ ...(path && { path }), ...((dirty || isCurrent) && { dirty }) });
}

/**
 * Shows the slides as they were saved. Saving may give elements new ids, so the selection follows them by their place
 * on the slide.
 */
function showSavedSlides(slides: readonly RenderSlide[]): void {
  const state = editor.getState();
  const { editing, editingCell, selectedIds } = state;
  const [before, after] = [currentSlide(state), slides[state.current]];
  const successor = (id: string) =>
    findNode(after, id) ? id : after?.nodes[before?.nodes.findIndex((node) => node.sourceId === id) ?? -1]?.sourceId;
  if (!state.master) {
    editor.setState({
      slides,
      selectedIds: selectedIds.flatMap((id) => successor(id) ?? []),
      editing: editing && { sourceId: successor(editing.sourceId) ?? editing.sourceId },
      editingCell: editingCell && { ...editingCell, sourceId: successor(editingCell.sourceId) ?? editingCell.sourceId },
    });
  }
  applySlides(slides);
}

export const save: EditorCommand = {
  id: "file.save",
  label: t.save,
  icon: "save",
  keys: ["Mod+S"],
  run: () => saveDocument(),
};

export const saveAs: EditorCommand = {
  id: "file.saveAs",
  label: t.saveAs,
  icon: "saveAs",
  keys: ["Mod+Shift+S", "F12"],
  run: saveDocumentAs,
};
