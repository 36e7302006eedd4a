/** The speaker's notes of the current slide. */
import { useCallback, useEffect, useMemo, useRef, useState } from "react";
import { defineMessages, Splitter } from "../../ui-kit/index.ts";
import {
  api,
  currentSlide,
  editor,
  handingOver,
  registerTransientEdit,
  reportFailure,
  useEditor,
  useSlideQuery,
  useStoredSize,
} from "../editor/index.ts";
import { NOTES_HEIGHT } from "./height.ts";
import styles from "./notes.module.css";

const t = defineMessages({
  notes: ["演讲者备注", "Speaker notes"],
  prompt: ["单击此处添加备注", "Click to add notes"],
  height: ["备注窗格高度", "Height of the notes"],
});

async function askNotes(slideIndex: number) {
  const askedAt = performance.now();
  return { askedAt, text: await api.getNotes(slideIndex) };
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
  const [draft, setDraft] = useState<string>();
  const unsent = useRef<string>(undefined);
  const sends = useRef(0);
  /** Since when the document holds everything that was typed here. It says something older until then. */
  const heldSince = useRef(0);

  const commit = useCallback(async () => {
    const text = unsent.current;
    const slideIndex = editor.getState().slides.findIndex((slide) => slide.slideId === slideId);
    if (text === undefined || slideIndex < 0) return;
    unsent.current = undefined;
    const send = ++sends.current;
    try {
      await api.setNotes({ slideIndex, text });
      if (send === sends.current && unsent.current === undefined) heldSince.current = performance.now();
    } catch (error) {
      unsent.current ??= text;
      throw error;
    }
  }, [slideId]);

  useEffect(() => registerTransientEdit(commit), [commit]);
  useEffect(() => () => void commit().catch(reportFailure), [commit]);
  const pauses = useMemo(() => handingOver(() => commit().catch(reportFailure)), [commit]);
  useEffect(() => pauses.stop, [pauses]);
  useEffect(() => {
    if (stored && stored.askedAt > heldSince.current) setDraft(undefined);
  }, [stored]);

  return (
    <textarea
      className={styles.notes}
      style={{ height }}
      aria-label={t.notes()}
      placeholder={t.prompt()}
      readOnly={stored === undefined}
      value={draft ?? stored?.text ?? ""}
      onChange={({ target }) => {
        unsent.current = target.value;
        heldSince.current = Infinity;
        setDraft(target.value);
        pauses.typed();
      }}
      onBlur={() => commit().catch(reportFailure)}
    />
  );
}
