import { closeHistory } from "prosemirror-history";
import type { Node } from "prosemirror-model";
import type { EditorState, Transaction } from "prosemirror-state";
import type { EditorView } from "prosemirror-view";
import { useEffect, useRef, useState } from "react";
import { isTextField } from "../../ui-kit/index.ts";
import { attachFiles } from "../attachments/index.ts";
import { type PendingChatInsert, takePendingInserts, usePendingInserts } from "../chat/index.ts";
import { keepDraft, knownDraft, storedDraft } from "./drafts.ts";
import { contentOf } from "./editor/document.ts";
import { createEditorState } from "./editor/editor.tsx";
import { appendLine, replaceRange } from "./editor/edits.ts";
import { selectFirstBlank } from "./editor/node-views.ts";
import { endPolishing } from "./polish/draft.ts";

function takeIn(view: EditorView, { text, replaceAll, isTemplate }: PendingChatInsert): void {
  endPolishing(view);
  const end = view.state.doc.content.size;
  const from = replaceAll ? 0 : end;
  view.dispatch(
    closeHistory(replaceRange(view.state, from, end, contentOf(from > 0 && text ? `\n${text}` : text, isTemplate))),
  );
  view.focus();
  if (isTemplate) selectFirstBlank(view.dom);
}

function takeBack(view: EditorView, text: string): void {
  endPolishing(view);
  view.dispatch(closeHistory(appendLine(view.state, text)));
  if (!isTextField(document.activeElement)) view.focus();
}

/**
 * Inserts text that the person typed before the editor had the focus. `place` is where they began to type in the
 * editor, so that the caret stays behind what they have typed there.
 */
function withTypedAhead({ doc, tr }: EditorState, text: string, place: number): Transaction {
  return tr.insert(Math.min(place, doc.content.size), contentOf(text));
}

/** Puts the stored draft before what has been typed since. The caret stays where it is. */
function withEarlier({ doc, tr }: EditorState, { content }: Node): Transaction {
  const earlier = doc.childCount > 0 ? content.append(contentOf("\n")) : content;
  return tr.insert(0, earlier).setMeta("addToHistory", false);
}

/**
 * Holds the editor's state for a thread. Changes are stored, an earlier draft is restored, and texts from elsewhere are
 * inserted.
 */
export function useDraft(threadId: string) {
  const viewRef = useRef<EditorView>(null);
  const [state, setState] = useState(() => createEditorState(knownDraft(threadId)));
  const kept = useRef(state.doc);
  /** The position at which the last inserted text ended. */
  const place = useRef(0);

  function onChange(next: EditorState) {
    setState(next);
    if (next.doc !== kept.current) keepDraft(threadId, next.doc);
    kept.current = next.doc;
  }

  useEffect(() => {
    let stop: (() => void) | undefined;
    let isShown = true;
    void storedDraft(threadId).then((stored) => {
      const view = viewRef.current;
      if (!isShown || !view) return;
      if (stored) view.dispatch(withEarlier(view.state, stored));
      const takeWaiting = () => {
        for (const insert of takePendingInserts(threadId)) {
          if (insert.files) attachFiles(threadId, insert.files);
          if (insert.isReturned) takeBack(view, insert.text);
          else if (insert.isTypedAhead) view.dispatch(withTypedAhead(view.state, insert.text, place.current));
          else {
            takeIn(view, insert);
            place.current = view.state.doc.content.size;
          }
        }
      };
      takeWaiting();
      stop = usePendingInserts.subscribe(takeWaiting);
    });
    return () => {
      isShown = false;
      stop?.();
    };
  }, [threadId]);

  return { viewRef, state, onChange };
}
