import type { CSSProperties } from "react";
import type { RenderSlide } from "../../../pptx-runtime/render/portable.ts";
import { useEditor } from "../editor/index.ts";
import { WetInk } from "../ink/index.ts";
import { Layers } from "./layers.tsx";
import { GestureMarks, GestureNote, Grid, Guides } from "./overlay/aids.tsx";
import { PlaceholderFrames, Selection } from "./overlay/selection.tsx";
import styles from "./stage.module.css";
import { useStage } from "./store.ts";

/** Exactly as large as the slide, and over it: the other features' layers, then the stage's own handles and marks. */
export function SlideOverlay({ slide }: { readonly slide: RenderSlide }) {
  const zoom = useEditor((state) => state.zoom);
  // The layers know nothing of a draft, and would stay behind.
  const hasDraft = useStage((state) => state.draft !== null);
  const { widthPx, heightPx } = slide;
  const size: CSSProperties & Record<`--${string}`, string | number> = {
    "--slide-width": `${widthPx * zoom}px`,
    "--slide-height": `${heightPx * zoom}px`,
    "--zoom": zoom,
  };
  return (
    <div className={styles.slide} style={size} data-slide data-testid="stage">
      <div
        className={styles.layers}
        style={{ width: widthPx, height: heightPx, opacity: hasDraft ? 0 : 1 }}
        data-layers
      >
        <Layers />
      </div>
      <svg className={styles.overlay} viewBox={`0 0 ${widthPx} ${heightPx}`} aria-hidden="true">
        <WetInk />
        <Grid slide={slide} />
        <Guides slide={slide} />
        <PlaceholderFrames />
        <Selection />
        <GestureMarks slide={slide} />
      </svg>
      <GestureNote />
    </div>
  );
}
