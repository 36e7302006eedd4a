import { type CSSProperties, useRef } from "react";
import type { RenderSlide } from "../../../pptx-runtime/render/portable.ts";
import { SlideCanvas } from "../drawing/index.ts";
import styles from "./stage.module.css";
import { useView } from "./use-view.ts";

/** Shows the slide where the stage will have it, until the stage itself has been loaded. */
export function StillStage({ slide }: { readonly slide: RenderSlide }) {
  const viewport = useRef<HTMLDivElement>(null);
  const { widthPx, heightPx } = slide;
  const { view } = useView(viewport, widthPx, heightPx);
  const size: CSSProperties & Record<`--${string}`, string> = {
    "--slide-width": `${widthPx * view.zoom}px`,
    "--slide-height": `${heightPx * view.zoom}px`,
  };
  return (
    <div className={styles.area} data-stage-area>
      <div ref={viewport} className={styles.viewport}>
        <div className={styles.ground}>
          <div className={styles.slide} style={size}>
            {view.width > 0 && <SlideCanvas slide={slide} width={widthPx * view.zoom} />}
          </div>
        </div>
      </div>
    </div>
  );
}
