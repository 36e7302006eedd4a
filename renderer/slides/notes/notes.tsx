/** The speaker's notes of the current slide. */
import { useEffect, useMemo, useRef, useState } from "react";
import { defineMessages, Splitter } from "../../ui-kit/index.ts";
import {
  api,
  askSlide,
  currentSlide,
  registerTransientEdit,
  reportFailure,
  sendAtPauses,
  useEditor,
  useSlideQuery,
  useStoredSize,
} from "../editor/index.ts";
import { notesDraft, type StoredNotes } from "./draft.ts";
import { NOTES_HEIGHT } from "./height.ts";
import styles from "./notes.module.css";

const t = defineMessages({
  notes: ["演讲者备注", "Speaker notes"],
  prompt: ["单击此处添加备注", "Click to add notes"],
  height: ["备注窗格高度", "Height of the notes"],
});

async function askNotes(slideIndex: number): Promise<StoredNotes> {
  const askedAt = performance.now();
  return { askedAt, text: await api.getNotes(slideIndex) };
}

/** Changes the field to a text that ends with the present one. The caret stays at the same word. */
function putAbove(field: HTMLTextAreaElement, text: string): void {
  const { selectionStart, selectionEnd, value } = field;
  const added = text.length - value.length;
  field.value = text;
  field.setSelectionRange(selectionStart + added, selectionEnd + added);
  field.scrollTop = field.scrollHeight;
}

export function Notes() {
  const height = useStoredSize(NOTES_HEIGHT);
  const slideId = useEditor((state) => state.showsNotes && !state.master && currentSlide(state)?.slideId);
  const documentKey = useEditor((state) => state.documentKey);
  if (!slideId) return null;
  return (
    <>
      <Splitter label={t.height()} pane="bottom" {...height} />
      <NotesField key={`${documentKey}/${slideId}`} slideId={slideId} height={height.value} />
    </>
  );
}

function NotesField({ slideId, height }: { readonly slideId: string; readonly height: number }) {
  const stored = useSlideQuery(askNotes);
  const field = useRef<HTMLTextAreaElement>(null);
  const [text, setText] = useState<string>();
  const [draft] = useState(() =>
    notesDraft({
      read: async () => (await askSlide(slideId, api.getNotes)) ?? "",
      write: (text) => askSlide(slideId, (slideIndex) => api.setNotes({ slideIndex, text })),
      show(text) {
        if (field.current && text !== undefined) putAbove(field.current, text);
        setText(text);
      },
    }),
  );

  useEffect(() => registerTransientEdit(draft.commit), [draft]);
  useEffect(() => () => void draft.commit().catch(reportFailure), [draft]);
  const pauses = useMemo(() => sendAtPauses(() => draft.commit().catch(reportFailure)), [draft]);
  useEffect(() => pauses.stop, [pauses]);
  useEffect(() => {
    if (stored) draft.load(stored);
  }, [stored, draft]);

  return (
    <textarea
      ref={field}
      className={styles.notes}
      style={{ height }}
      aria-label={t.notes()}
      placeholder={t.prompt()}
      value={text ?? stored?.text ?? ""}
      onChange={({ target }) => {
        draft.type(target.value);
        setText(target.value);
        pauses.typed();
      }}
      onCompositionStart={() => draft.compose(true)}
      onCompositionEnd={() => draft.compose(false)}
      onBlur={() => draft.commit().catch(reportFailure)}
    />
  );
}
