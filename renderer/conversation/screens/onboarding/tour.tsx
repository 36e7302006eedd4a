import { type CSSProperties, useEffect, useRef, useState } from "react";
import { isSameJson } from "../../../../shared/index.ts";
import { Button, guardOverlay } from "../../../ui-kit/index.ts";
import { PATHS } from "../../base/index.ts";
import styles from "./onboarding.module.css";
import { type Box, placeTourCard, type Side } from "./placement.ts";
import { t } from "./texts.ts";

interface Step {
  readonly anchor: string;
  readonly side: Side;
  readonly title: () => string;
  readonly text: () => string;
}

const PADDING = 6;
/** The distance that keeps the ring around an element within the window. */
const EDGE = 3;

const COMPOSER = "main [data-home]";

const STEPS: readonly Step[] = [
  { anchor: COMPOSER, side: "bottom", title: t.writeTitle, text: t.writeText },
  { anchor: `aside a[href="${PATHS.ownDocuments}"]`, side: "right", title: t.documentsTitle, text: t.documentsText },
  { anchor: `aside a[href="${PATHS.inspiration}"]`, side: "right", title: t.casesTitle, text: t.casesText },
  { anchor: "aside nav", side: "right", title: t.threadsTitle, text: t.threadsText },
];

/** Follows the position of an element, which can move or appear later. Undefined while it doesn't exist. */
function useBoxOf(selector: string): Box | undefined {
  const [box, setBox] = useState<Box>();
  useEffect(() => {
    let request = 0;
    function look() {
      const rect = document.querySelector(selector)?.getBoundingClientRect() ?? new DOMRect();
      const left = Math.max(EDGE, rect.left - PADDING);
      const top = Math.max(EDGE, rect.top - PADDING);
      const width = Math.min(innerWidth - EDGE, rect.right + PADDING) - left;
      const height = Math.min(innerHeight - EDGE, rect.bottom + PADDING) - top;
      const found = rect.width > 0 ? { left, top, width, height } : undefined;
      setBox((before) => (isSameJson(before, found) ? before : found));
      request = requestAnimationFrame(look);
    }
    look();
    return () => cancelAnimationFrame(request);
  }, [selector]);
  return box;
}

interface TourProps {
  readonly onEnd: (status: "completed" | "skipped", lastStep: number) => void;
}

/** The tour is a modal dialog, so that focus and pointer stay in it. */
export function Tour({ onEnd }: TourProps) {
  // Some elements may be missing, for instance the list of threads in a narrow window. Their steps are left out.
  const [steps] = useState(() => STEPS.filter(({ anchor }) => document.querySelector(anchor)));
  const [index, setIndex] = useState(0);
  const dialog = useRef<HTMLDialogElement>(null);
  const next = useRef<HTMLButtonElement>(null);
  const card = useRef<HTMLDivElement>(null);
  const [place, setPlace] = useState<CSSProperties>({ opacity: 0 });
  const step = steps[index];
  const spot = useBoxOf(step?.anchor ?? "main");

  useEffect(() => {
    const element = dialog.current;
    if (!element) return;
    element.showModal();
    const release = guardOverlay(element);
    return () => {
      release?.();
      // The button that started the tour is gone, so the focus goes to the composer.
      const composer = document.querySelector<HTMLElement>(`${COMPOSER} [contenteditable]`);
      (composer ?? document.querySelector<HTMLElement>("main button"))?.focus();
    };
  }, []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: at every step
  useEffect(() => next.current?.focus(), [index]);
  useEffect(() => {
    if (!spot || !card.current || !step) return;
    const size = { width: card.current.offsetWidth, height: card.current.offsetHeight };
    setPlace(placeTourCard(spot, step.side, { width: innerWidth, height: innerHeight }, size));
  }, [spot, step]);

  if (!step) return null;
  const isLast = index === steps.length - 1;
  return (
    <dialog
      ref={dialog}
      className={styles.tour}
      aria-label={t.step({ n: index + 1, count: steps.length })}
      onCancel={(event) => {
        event.preventDefault();
        onEnd("skipped", index);
      }}
    >
      {spot && <div className={styles.spot} style={spot} />}
      <div ref={card} className={styles.card} style={place}>
        <strong>{step.title()}</strong>
        <p>{step.text()}</p>
        <div className={styles.foot}>
          <span>{`${index + 1} / ${steps.length}`}</span>
          {!isLast && (
            <Button variant="ghost" onClick={() => onEnd("skipped", index)}>
              {t.skip()}
            </Button>
          )}
          <Button
            ref={next}
            variant="primary"
            onClick={() => (isLast ? onEnd("completed", index) : setIndex(index + 1))}
          >
            {isLast ? t.finish() : t.next()}
          </Button>
        </div>
      </div>
    </dialog>
  );
}
