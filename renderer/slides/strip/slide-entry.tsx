import { memo, useEffect, useState } from "react";
import type { RenderSlide } from "../../../pptx-runtime/contract/index.ts";
import { Icon } from "../../ui-kit/index.ts";
import { PasteOptions } from "../clipboard/index.ts";
import { SlideCanvas } from "../drawing/index.ts";
import { api, useEditor } from "../editor/index.ts";
import { OutlineEntry } from "../outline/index.ts";
import styles from "./strip.module.css";
import { t } from "./texts.ts";

/** How long a slide has to be in sight before its transition is asked for, so that scrolling past it asks nothing. */
const ASK_AFTER_MS = 120;

interface SlideEntryProps {
  readonly slide: RenderSlide;
  readonly index: number;
  /** The width of the thumbnail. Without one, the slide's words are shown in its place. */
  readonly width: number | undefined;
}

export const SlideEntry = memo(function SlideEntry({ slide, index, width }: SlideEntryProps) {
  return (
    <>
      <div className={styles.margin}>
        <span className={styles.number}>{index + 1}</span>
        {slide.hidden && (
          <span role="img" title={t.hidden()}>
            <Icon name="eyeOff" size={12} />
          </span>
        )}
        <TransitionMark index={index} />
      </div>
      <div className={width ? styles.thumbnail : styles.words}>
        {width ? <SlideCanvas slide={slide} width={width} /> : <OutlineEntry slide={slide} />}
      </div>
      <PasteOptions slideId={slide.slideId} className={styles.pasteOptions} />
    </>
  );
});

function TransitionMark({ index }: { readonly index: number }) {
  const revision = useEditor((state) => state.revision);
  const [hasTransition, setHasTransition] = useState(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new revision is the reason to ask again
  useEffect(() => {
    // The request fails if the slide has just been deleted. It needs no mark then.
    const ask = () =>
      api.getTransition(index).then(
        (kind) => setHasTransition(kind !== "none"),
        () => {},
      );
    const timer = setTimeout(ask, ASK_AFTER_MS);
    return () => clearTimeout(timer);
  }, [index, revision]);
  if (!hasTransition) return null;
  return (
    <span role="img" title={t.transition()}>
      <Icon name="star" size={12} />
    </span>
  );
}
