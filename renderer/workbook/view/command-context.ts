import { view } from "./view.ts";
import type { MessageSink, Ref, ViewContext } from "./view-context.ts";
import { setMessage, setPendingEdits } from "./window-store.ts";

/** What the commands of ribbon, menus and keys work on. Each command gets a fresh one. */
export interface ViewCommandContext extends ViewContext {
  /** Takes the arrows between cells and their sources away again. */
  readonly traceArrowsRef: Ref<readonly (() => void)[]>;
  /** Has the ribbon read the selection's format anew. */
  readonly refreshSelectionFormatRef: Ref<() => void>;
  readonly setMessage: MessageSink;
  /** Takes the journal's count after each change that it records. */
  readonly setPendingEdits: (count: number) => void;
}

const traceArrowsRef: ViewCommandContext["traceArrowsRef"] = { current: undefined };
const refreshSelectionFormatRef: ViewCommandContext["refreshSelectionFormatRef"] = { current: undefined };

export function commandContext(): ViewCommandContext {
  return { ...view, traceArrowsRef, refreshSelectionFormatRef, setMessage, setPendingEdits };
}
