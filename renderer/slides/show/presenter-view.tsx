import { type ReactNode, useEffect, useState } from "react";
import { useStore } from "zustand";
import { Icon, keepFocus, toast } from "../../ui-kit/index.ts";
import { SlideCanvas } from "../drawing/index.ts";
import { api, askSlide, placeOf, reportFailure, useEditor } from "../editor/index.ts";
import { Fitted } from "./projection.tsx";
import { neighbourOf } from "./scenes.ts";
import { screen } from "./screen.ts";
import styles from "./show.module.css";
import { t } from "./texts.ts";

async function swap(): Promise<void> {
  if (!(await api.presenterSwap())) toast(t.cannotSwap(), { tone: "error" });
}

/** The presenter's view: the time, the next slide and the notes, around the projection and its controls. */
export function PresenterView({
  hasAudience,
  children,
}: {
  readonly hasAudience: boolean;
  readonly children: ReactNode;
}) {
  const slideId = useStore(screen, ({ shown }) => shown?.position.slideId);
  const next = useEditor(({ slides }) => {
    const place = placeOf(slideId, slides);
    return place < 0 ? undefined : slides[neighbourOf(slides, place, 1) ?? -1];
  });
  const [notes, setNotes] = useState("");
  useEffect(() => {
    askSlide(slideId, api.getNotes).then((held = "") => setNotes(held), reportFailure);
  }, [slideId]);
  return (
    <div className={styles.presenter}>
      <div className={styles.top}>
        <Stopwatch />
        {hasAudience ? (
          <button type="button" onMouseDown={keepFocus} onClick={() => swap().catch(reportFailure)}>
            <Icon name="monitor" size={18} />
            {t.swap()}
          </button>
        ) : (
          <span>{t.noAudience()}</span>
        )}
      </div>
      <div className={styles.now}>{children}</div>
      <div className={styles.aside}>
        <h2>{t.nextSlide()}</h2>
        <div className={styles.next}>
          {next ? <Fitted slide={next}>{(width) => <SlideCanvas slide={next} width={width} />}</Fitted> : t.lastSlide()}
        </div>
        <h2>{t.notes()}</h2>
        <p className={notes ? styles.notes : styles.noNotes}>{notes || t.noNotes()}</p>
      </div>
    </div>
  );
}

function Stopwatch() {
  const [elapsedMs, setElapsedMs] = useState(0);
  useEffect(() => {
    const start = performance.now();
    const timer = setInterval(() => setElapsedMs(performance.now() - start), 250);
    return () => clearInterval(timer);
  }, []);
  return <time>{new Date(elapsedMs).toISOString().slice(11, 19)}</time>;
}
