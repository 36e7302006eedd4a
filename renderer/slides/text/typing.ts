/** The state of the in-place text editor that the rest of the page uses. The editor's own code is loaded later. */
import { createStore } from "zustand";
import type { LinkTarget, ParagraphPatch } from "../../../pptx-runtime/contract/index.ts";
import { editor } from "../editor/index.ts";
import type { Caret } from "./begin.ts";
import type { FontChange, TextSummary } from "./model/formatting.ts";

/** The open editor. Its methods act on the selected text. */
export interface OpenEditor {
  changeFont(change: FontChange): void;
  changeParagraphs(patch: ParagraphPatch): void;
  /** Adds a link to the selected text, or to the run at the caret. Returns false if there is no text. */
  setLink(link: LinkTarget | null): boolean;
  hasSelectedText(): boolean;
  /** The selected text, or else the paragraph in which the caret is. */
  wordsMeant(): string;
  focus(): void;
  /** Continues the editing if a command should have ended it, but failed. */
  resume(): void;
}

interface TypingState {
  /** The requested caret, until it is placed. */
  readonly caret: Caret | null;
  readonly open: OpenEditor | null;
  readonly summary: TextSummary | null;
}

export const typing = createStore<TypingState>(() => ({ caret: null, open: null, summary: null }));

/**
 * Makes the controls read the state of their commands again. They only do so if the editor's store changes, but some
 * commands also depend on other state.
 */
export function refreshCommands(): void {
  editor.setState({});
}

typing.subscribe(({ summary }, previous) => summary !== previous.summary && refreshCommands());
