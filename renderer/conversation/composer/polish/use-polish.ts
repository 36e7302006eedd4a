import { undo } from "prosemirror-history";
import type { EditorView } from "prosemirror-view";
import { type RefObject, useLayoutEffect, useRef, useState } from "react";
import {
  BROKEN_STREAM,
  chipsIn,
  type PolishRequest,
  PromptPolishError,
} from "../../../../shared/conversation/index.ts";
import { isTextField } from "../../../ui-kit/index.ts";
import { skillLabel } from "../../extensions/index.ts";
import { reportErrorToast } from "../../notices/index.ts";
import { composerTextOf } from "../editor/document.ts";
import { t } from "../texts.ts";
import { polishDraft } from "./draft.ts";
import { type PolishSplit, splitPolishPrompt } from "./split.ts";

export interface Polish {
  readonly split: PolishSplit;
  readonly isRunning: boolean;
  /** The draft is still exactly what the model has written. */
  readonly isPolished: boolean;
  start(): void;
  stop(): void;
  undo(): void;
}

function purposeOf(prefix: string): string[] {
  return chipsIn(prefix).map(({ isSkill, name }) => (isSkill ? `the skill "${skillLabel(name)}"` : name));
}

export function usePolish(
  viewRef: RefObject<EditorView | null>,
  text: string,
  mentionTexts: readonly string[],
  answering: Omit<PolishRequest, "prompt" | "purpose">,
): Polish {
  const [isRunning, setRunning] = useState(false);
  const [polished, setPolished] = useState<string>();
  const run = useRef<AbortController>(undefined);
  const split = splitPolishPrompt(text, mentionTexts);
  // This is a layout effect, so that it restores the person's text before the editor is gone and the draft is stored.
  useLayoutEffect(() => () => run.current?.abort(), []);

  // When polishing has ended, the focus returns to the editor, unless the person has moved on to another field.
  const hasRun = useRef(false);
  useLayoutEffect(() => {
    if (hasRun.current && !isRunning && !isTextField(document.activeElement)) viewRef.current?.focus();
    hasRun.current = isRunning;
  }, [isRunning, viewRef]);

  async function start() {
    const view = viewRef.current;
    if (!view || run.current || split.disabledReason) return;
    const { prefix, prompt } = split;
    const own = new AbortController();
    run.current = own;
    setRunning(true);
    try {
      await polishDraft(view, prefix, { ...answering, prompt, purpose: purposeOf(prefix) }, own);
      setPolished(composerTextOf(view.state.doc.content));
    } catch (error) {
      const isBroken = error instanceof PromptPolishError && error.code === BROKEN_STREAM;
      if (!own.signal.aborted) reportErrorToast(isBroken ? t.polishLost() : error, { fallbackTitle: t.polishFailed() });
    }
    run.current = undefined;
    setRunning(false);
  }
  return {
    split,
    isRunning,
    isPolished: polished !== undefined && polished === text,
    start: () => void start(),
    stop: () => run.current?.abort(),
    undo() {
      const view = viewRef.current;
      if (view) undo(view.state, view.dispatch);
      view?.focus();
    },
  };
}
