import { type PointerEvent, useEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { clamp } from "../../../shared/index.ts";
import { type InferenceGraph, NODE_TYPES } from "../../../shared/reports/index.ts";
import { followPointer, IconButton } from "../../ui-kit/index.ts";
import { PreviewFrame } from "../frame.tsx";
import { GraphDrawing } from "./graph-drawing.tsx";
import styles from "./inference.module.css";
import type { GraphLayout } from "./layout.ts";
import { t } from "./texts.ts";

const ZOOM = { min: 0.25, max: 2, step: 1.25 };

function pan(press: PointerEvent<HTMLElement>): void {
  const stage = press.currentTarget;
  if (press.button !== 0) return;
  const [x, y] = [stage.scrollLeft + press.clientX, stage.scrollTop + press.clientY];
  followPointer(press, ({ clientX, clientY }) => stage.scrollTo(x - clientX, y - clientY));
}

/** Keeps the centre of the visible area in place while the size changes. */
function aroundCentre(stage: HTMLElement, resize: () => void): void {
  const x = (stage.scrollLeft + stage.clientWidth / 2) / stage.scrollWidth;
  const y = (stage.scrollTop + stage.clientHeight / 2) / stage.scrollHeight;
  flushSync(resize);
  stage.scrollTo(x * stage.scrollWidth - stage.clientWidth / 2, y * stage.scrollHeight - stage.clientHeight / 2);
}

export function GraphView({ graph, layout }: { readonly graph: InferenceGraph; readonly layout: GraphLayout }) {
  const stage = useRef<HTMLElement>(null);
  const [fitting, setFitting] = useState(1);
  const [chosen, setChosen] = useState<number>();
  useEffect(() => {
    const element = stage.current;
    if (!element) return;
    const ratio = () => Math.min(element.offsetWidth / (layout.width + 1), element.offsetHeight / (layout.height + 1));
    const observer = new ResizeObserver(() => setFitting(clamp(ratio(), ZOOM.min, 1)));
    observer.observe(element, { box: "border-box" });
    return () => observer.disconnect();
  }, [layout]);
  const zoom = chosen ?? fitting;
  const zoomBy = (factor: number) => () => {
    if (stage.current) aroundCentre(stage.current, () => setChosen(clamp(zoom * factor, ZOOM.min, ZOOM.max)));
  };
  const types = NODE_TYPES.filter(
    (type) => type !== "programmer_node" || graph.nodes.some((node) => node.type === type),
  );
  const tools = (
    <>
      <IconButton
        size="sm"
        icon="zoomOut"
        label={t.zoomOut()}
        disabled={zoom <= ZOOM.min}
        onClick={zoomBy(1 / ZOOM.step)}
      />
      <IconButton size="sm" icon="zoomIn" label={t.zoomIn()} disabled={zoom >= ZOOM.max} onClick={zoomBy(ZOOM.step)} />
      <IconButton
        size="sm"
        icon="fit"
        label={t.fit()}
        disabled={chosen === undefined}
        onClick={() => setChosen(undefined)}
      />
    </>
  );
  return (
    <PreviewFrame tools={tools}>
      {(graph.conclusion || graph.inference) && (
        <div className={styles.summary}>
          <strong>{graph.conclusion}</strong>
          <span>{graph.inference}</span>
        </div>
      )}
      <ul aria-label={t.legend()} className={styles.legend}>
        {types.map((type) => (
          <li key={type} className={styles.key} data-node-type={type}>
            {t[type]()}
          </li>
        ))}
      </ul>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: it is scrolled by keyboard */}
      <section ref={stage} tabIndex={0} aria-label={t.graph()} className={styles.stage} onPointerDown={pan}>
        <GraphDrawing layout={layout} zoom={zoom} />
      </section>
    </PreviewFrame>
  );
}
