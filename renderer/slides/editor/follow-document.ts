/** Keeps the page in step with its document, whoever changes it, and tells the main process where the person is. */
import type { RenderSlide } from "../../../pptx-runtime/contract/index.ts";
import { defineMessages, toast } from "../../ui-kit/index.ts";
import { api, runtime } from "./adapter.ts";
import { adoptDocument, applySlide, followDeck, goToSlide } from "./deck.ts";
import { tracker } from "./mutation-tracker.ts";
import { reportFailure } from "./reporting.ts";
import { selectedSlideIndices } from "./selection.ts";
import { type EditorState, editor } from "./store.ts";
import { flushTransientEdits } from "./transient-edits.ts";

const t = defineMessages({
  outOfDate: ["画面未能更新，显示的可能不是最新内容。", "The view could not be updated and may be out of date."],
  refresh: ["刷新", "Refresh"],
});

/** Ignores a failed call. Nothing is lost, since the next change asks again. */
const ignore = () => {};

/** Follows the document for the life of the page. */
export function followDocument(): void {
  api.onOpened((opened) => {
    adoptDocument(opened);
    announceReady().catch(reportFailure);
  });
  api.onDeckChanged(({ size, ...deck }) => {
    followDeck(deck, slideToWatch(deck.slides));
    editor.setState({ size });
  });
  api.onSlideChanged((changed) => {
    if (!tracker.deferNative(changed)) return;
    applySlide(changed.slideIndex, changed.slide);
    if (isWatched()) goToSlide(changed.slideIndex);
  });
  api.onHistoryChanged(({ canUndo, canRedo }) => editor.setState({ canUndo, canRedo }));
  api.onRenamed((path) => editor.setState({ path }));
  api.onRefreshFailed(() => {
    const action = { label: t.refresh(), run: runtime.refreshDeck };
    toast(t.outOfDate(), { tone: "error", action });
  });
  api.onEvent((event) => {
    if (event.revision !== editor.getState().revision) editor.setState({ revision: event.revision });
    // Leaving the master view draws everything anew, but changes nothing in the document.
    const isRedrawn = "payload" in event && "reason" in event.payload && event.payload.reason === "master-close";
    if (event.kind === "document-changed" && !isRedrawn) editor.setState({ dirty: true });
    else if (event.kind === "persistence-changed" || event.kind === "full-state") {
      editor.setState({ dirty: event.payload.dirty });
    } else if (event.kind === "document-reset" || event.kind === "resync-required") refreshDirty();
  });
  // After a save, there is another one while anything is left to save. After a flush for other reasons, there may be
  // none.
  runtime.onRendererFlush(({ phase, reason }) =>
    phase === "begin" ? flushTransientEdits(reason === "save" ? "read" : "leave") : undefined,
  );
  editor.subscribe(reportView);
}

/**
 * Tells whether the person is watching the agent at work, in the conversation. While they are editing, their slide
 * stays.
 */
function isWatched(): boolean {
  const { master, editing, editingCell } = editor.getState();
  return runtime.hasConversation && !document.hasFocus() && !master && !editing && !editingCell;
}

function slideToWatch(slides: readonly RenderSlide[]): number | undefined {
  if (!isWatched()) return undefined;
  const { slides: before } = editor.getState();
  const known = new Set(before.map(({ slideId }) => slideId));
  const added = slides.findLastIndex(({ slideId }) => !known.has(slideId));
  return added < 0 ? undefined : added;
}

/** Tells the main process that the document's slides are in place. Only then does it let the view write. */
export async function announceReady(): Promise<void> {
  const { revision, capabilities } = await runtime.getRuntimeBootstrap();
  editor.setState({ revision, capabilities });
  await runtime.viewReady(revision);
  refreshDirty();
}

function refreshDirty(): void {
  api.isDirty().then((dirty) => editor.setState({ dirty }), ignore);
}

const VIEW_FIELDS = ["documentKey", "current", "zoom", "selectedIds", "chosenSlideIds"] as const;

function reportView(state: EditorState, previous: EditorState): void {
  if (state.slides.length === 0 || VIEW_FIELDS.every((field) => state[field] === previous[field])) return;
  const selectedSlideIds = selectedSlideIndices(state).flatMap((index) => state.slides[index]?.slideId ?? []);
  const selectedIds = state.master ? [] : [...state.selectedIds];
  api.updateView({ page: state.current, zoom: state.zoom, selectedIds, selectedSlideIds }).catch(ignore);
}
