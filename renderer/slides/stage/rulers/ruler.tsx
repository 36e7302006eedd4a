import type { PointerEvent } from "react";
import type { RenderSlide } from "../../../../pptx-runtime/render/portable.ts";
import { draggingGuide } from "../pointer/dragging-guide.ts";
import { beginGesture, clickOrDrag } from "../pointer/machine.ts";
import styles from "../stage.module.css";
import { stage } from "../store.ts";
import type { View } from "../use-view.ts";
import { centimetrePx, rulerTicks } from "./ticks.ts";

const THICKNESS = 20;

interface RulerProps {
  readonly axis: "h" | "v";
  readonly slide: RenderSlide;
  readonly view: View;
}

/** A ruler, from which new guides are dragged. */
export function Ruler({ axis, slide, view }: RulerProps) {
  const [rulerLen, origin, slideLen] =
    axis === "h" ? [view.width, view.x, slide.widthPx] : [view.height, view.y, slide.heightPx];
  const ticks = rulerTicks({ rulerLen, origin, slideLen, unit: centimetrePx(slide), zoom: view.zoom });
  const pull = (event: PointerEvent) =>
    beginGesture(event, (press) =>
      clickOrDrag(
        press,
        () => {},
        () => draggingGuide(slide, axis, stage.getState().guides.length),
      ),
    );
  // The vertical ruler is the horizontal one mirrored in the diagonal, with its figures mirrored back.
  const [mirror, figures] = axis === "h" ? [undefined, 1] : ["matrix(0 1 1 0 0 0)", -1];
  return (
    <svg
      className={styles.ruler}
      data-axis={axis}
      data-testid={`ruler-${axis}`}
      aria-hidden="true"
      onPointerDown={pull}
    >
      <g transform={mirror}>
        <rect x={origin} width={slideLen * view.zoom} height={THICKNESS} />
        <path d={ticks.map(({ pos, label }) => `M${Math.round(pos) + 0.5} ${THICKNESS}v${label ? -6 : -3}`).join("")} />
        {ticks.map(
          ({ pos, label }) =>
            label && (
              <text key={pos} transform={`translate(${pos} 11) scale(${figures} 1)`}>
                {label}
              </text>
            ),
        )}
      </g>
    </svg>
  );
}
