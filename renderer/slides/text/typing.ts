/** What the rest of the page knows of the in-place editor, whose own code loads later. */
import { createStore } from "zustand";
import type { LinkTarget, ParagraphPatch } from "../../../pptx-runtime/contract/index.ts";
import { editor } from "../editor/index.ts";
import type { Caret } from "./begin.ts";
import type { FontChange, TextSummary } from "./model/formatting.ts";

/** The open editor. Its methods act on the selected text. */
export interface OpenEditor {
  changeFont(change: FontChange): void;
  changeParagraphs(patch: ParagraphPatch): void;
  /** Links the selected text, or at a caret the run there. Answers false if there is no text to link. */
  setLink(link: LinkTarget | null): boolean;
  hasSelectedText(): boolean;
  focus(): void;
}

interface TypingState {
  /** The caret that was asked for and hasn't been placed yet. */
  readonly caret: Caret | null;
  readonly open: OpenEditor | null;
  readonly summary: TextSummary | null;
}

export const typing = createStore<TypingState>(() => ({ caret: null, open: null, summary: null }));

/**
 * Makes the controls ask their commands anew. They do so only when the editor's store changes, but some commands also
 * read other state.
 */
export function refreshCommands(): void {
  editor.setState({});
}

typing.subscribe(({ summary }, previous) => summary !== previous.summary && refreshCommands());
