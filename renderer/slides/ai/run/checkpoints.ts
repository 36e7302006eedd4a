/**
 * Undoes a run of the model. Only a run's first edit is made in a history batch, which leaves a snapshot of the deck
 * before it. A batch around the whole run would keep the person from saving until the run has ended.
 */
import { errorCode } from "../../../../shared/index.ts";
import { confirm, defineMessages, isTextField } from "../../../ui-kit/index.ts";
import { afterEarlierEdits, api, editDeck, editor, goToSlide, reportFailure, settle } from "../../editor/index.ts";
import { outsideMasterView } from "../../master/index.ts";
import { type ShownMessage, updateMessage, useAi } from "../store.ts";
import type { Turn } from "./turn.ts";

const t = defineMessages({
  title: ["撤回这次修改？", "Take these changes back?"],
  message: [
    "文稿此后还有其他改动，它们会一并撤回。你仍可以用“撤销”恢复。",
    "The presentation has other changes since, and they go too. Undo brings them back.",
  ],
  confirm: ["撤回", "Take back"],
  expired: ["这次修改已无法一键撤回，请使用“撤销”。", "These changes can no longer be taken back at once. Use Undo."],
});

async function documentRevision(): Promise<number> {
  const status = await api.query({ kind: "document-status" });
  if (!status.ok) throw new Error(status.error.message);
  return status.value.revision;
}

/**
 * Whether the person is watching the run. They aren't if they are typing outside the AI panel, or have gone to another
 * slide.
 */
function isWatched({ watchedSlide }: Turn): boolean {
  const { slides, current, editing, editingCell, master } = editor.getState();
  const field = document.activeElement;
  const isTyping = editing || editingCell || (isTextField(field) && !field?.closest("[data-ai-panel]"));
  const hasLeft = slides[current]?.slideId !== watchedSlide && slides.some(({ slideId }) => slideId === watchedSlide);
  return !isTyping && !master && !hasLeft;
}

/** Shows a slide that the run has changed or added, if the person is watching. */
export function showWork(turn: Turn, index: number): void {
  if (!isWatched(turn)) return;
  goToSlide(index);
  turn.watchedSlide = editor.getState().slides[index]?.slideId;
}

/** Sends an edit for a tool. No tool edits the deck in another way. */
export function editInTurn<Result>(turn: Turn, signal: AbortSignal, send: () => Promise<Result>): Promise<Result> {
  return afterEarlierEdits(async () => {
    const before = await documentRevision();
    if (signal.aborted) throw new Error("The user stopped the run.");
    if (editor.getState().master) throw new Error("Slides can't be edited until the user closes the master view.");
    const changed: number[] = [];
    const stopListening = api.onEvent((event) => {
      if (event.kind === "document-changed" && "slideIndices" in event.payload)
        changed.push(...event.payload.slideIndices);
    });
    try {
      return await keepingCheckpoint(turn, before, send);
    } finally {
      stopListening();
      const [first] = changed;
      if (first !== undefined && !changed.includes(editor.getState().current)) showWork(turn, first);
    }
  });
}

async function keepingCheckpoint<Result>(turn: Turn, before: number, send: () => Promise<Result>): Promise<Result> {
  const { checkpoint } = turn;
  const inBatch = checkpoint === undefined && (await api.beginHistoryBatch());
  try {
    return await send();
  } finally {
    const snapshotId = inBatch ? (await api.endHistoryBatch())?.snapshotId : undefined;
    const revision = await documentRevision();
    if (snapshotId !== undefined) turn.checkpoint = { snapshotId, revision };
    else if (checkpoint)
      turn.checkpoint = { ...checkpoint, revision: checkpoint.revision === before ? revision : null };
    else if (!inBatch && revision !== before) turn.checkpoint = null;
  }
}

export async function takeBack({ messageId, checkpoint }: ShownMessage): Promise<void> {
  if (!checkpoint) return;
  await settle();
  const isLatest = checkpoint.revision === (await documentRevision());
  if (!isLatest && !(await confirm({ title: t.title(), message: t.message(), confirmLabel: t.confirm() }))) return;
  editor.setState({ editing: null, editingCell: null });
  try {
    await outsideMasterView(() => editDeck(() => api.aiSnapshotRestore(checkpoint.snapshotId)));
  } catch (error) {
    if (errorCode(error) !== "INVALID_REQUEST") throw error;
    updateMessage(messageId, { checkpoint: undefined });
    return reportFailure(t.expired());
  }
  // The changes of later runs have been taken back too.
  const { messages } = useAi.getState();
  for (const message of messages.slice(messages.findIndex((one) => one.messageId === messageId))) {
    if (message.checkpoint) updateMessage(message.messageId, { checkpoint: undefined, takenBack: true });
  }
}
