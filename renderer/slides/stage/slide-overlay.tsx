import type { ComponentType, CSSProperties } from "react";
import type { RenderSlide } from "../../../pptx-runtime/render/portable.ts";
import { PreviewLayer } from "../animations/index.ts";
import { useEditor } from "../editor/index.ts";
import { WetInk } from "../ink/index.ts";
import { CropLayer } from "../pictures/index.ts";
import { TableLayer } from "../tables/index.ts";
import { TextEditorLayer } from "../text/index.ts";
import { GestureMarks, GestureNote, Grid, Guides } from "./overlay/aids.tsx";
import { PlaceholderFrames, Selection } from "./overlay/selection.tsx";
import styles from "./stage.module.css";
import { useStage } from "./store.ts";

const LAYERS: Readonly<Record<string, ComponentType>> = {
  crop: CropLayer,
  table: TableLayer,
  text: TextEditorLayer,
  preview: PreviewLayer,
};

/** Covers exactly the slide: first with the layers of other features, then with the stage's own handles and marks. */
export function SlideOverlay({ slide }: { readonly slide: RenderSlide }) {
  const zoom = useEditor((state) => state.zoom);
  // The layers don't follow a draft, so they are hidden while there is one.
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

/**
 * The layers of other features, the lowest first. Each is rendered in a container that is as large as the slide in its
 * own pixels and scaled by the zoom, which `--zoom` holds; `frameOnSlide` and `frameStyle` place things there. The
 * container lets the pointer through. Only elements with `pointer-events: auto` get presses, which the stage then
 * ignores.
 */
function Layers() {
  return Object.entries(LAYERS).map(([name, Layer]) => <Layer key={name} />);
}
