/** What the rest of the page knows of the in-place editor, whose own code loads later. */
import { createStore } from "zustand";
import type { LinkTarget, ParagraphPatch } from "../../../pptx-runtime/contract/index.ts";
import { editor } from "../editor/index.ts";
import type { Caret } from "./begin.ts";
import type { FontChange, TextSummary } from "./model/formatting.ts";

/** These act on the selected text. */
export interface OpenEditor {
  changeFont(change: FontChange): void;
  changeParagraphs(patch: ParagraphPatch): void;
  /** At a caret, to the run there; false when there is none. */
  setLink(link: LinkTarget | null): boolean;
  hasSelectedText(): boolean;
  focus(): void;
}

interface TypingState {
  /** Asked for, and not yet placed. */
  readonly caret: Caret | null;
  readonly open: OpenEditor | null;
  readonly summary: TextSummary | null;
}

export const typing = createStore<TypingState>(() => ({ caret: null, open: null, summary: null }));

/** Commands are asked again only when the editor's store changes; this is for what they read elsewhere. */
export function refreshCommands(): void {
  editor.setState({});
}

typing.subscribe(({ summary }, previous) => summary !== previous.summary && refreshCommands());
