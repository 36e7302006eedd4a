/** The handles of the selection. They keep their size on the screen whatever the zoom. */
import type { ReactNode } from "react";
import type { RenderNode, RenderSlide } from "../../../../pptx-runtime/render/portable.ts";
import { RADIANS_PER_DEGREE } from "../../../../shared/index.ts";
import { canTurn } from "../../arrange/index.ts";
import { type Frame, frameOnSlide, isShape, outOfFrame, type Point, useEditor } from "../../editor/index.ts";
import { placedHandles } from "../adjust/adjusted-shape.ts";
import { adjusting } from "../pointer/adjusting.ts";
import { draggingEnd } from "../pointer/dragging-end.ts";
import { beginGesture, clickOrDrag, type Gesture, type Pointer } from "../pointer/machine.ts";
import { resizing } from "../pointer/resizing.ts";
import { rotating } from "../pointer/rotating.ts";
import { endsOf } from "../rules/connectors.ts";
import styles from "../stage.module.css";
import { stopTyping } from "../typing.ts";
import { ROTATE_ARROW, ROTATE_CURSOR, resizeCursor } from "./cursors.ts";

const ROTATE_ARM_PX = 24;
/** The length that a side needs for a handle in its middle. On a shorter one, that would cover those at the corners. */
const CROWDED_PX = 28;
const GRIPS = [-1, 0, 1].flatMap((y) => [-1, 0, 1].flatMap((x) => (x || y ? [{ x, y }] : [])));

interface HandleProps {
  readonly name: string;
  readonly at: Point;
  readonly cursor: string;
  readonly drag: (press: Pointer) => Gesture | undefined;
  readonly children: ReactNode;
}

function Handle({ name, at, cursor, drag, children }: HandleProps) {
  const zoom = useEditor((state) => state.zoom);
  const press = (pointer: Pointer) => {
    stopTyping();
    return clickOrDrag(
      pointer,
      () => {},
      () => drag(pointer),
    );
  };
  return (
    <g
      data-handle={name}
      className={styles.handle}
      style={{ cursor }}
      transform={`translate(${at.x} ${at.y}) scale(${1 / zoom})`}
      onPointerDown={(event) => beginGesture(event, press)}
    >
      <circle r={8} className={styles.reach} />
      {children}
    </g>
  );
}

export function FrameHandles({ frame, nodes }: { readonly frame: Frame; readonly nodes: readonly RenderNode[] }) {
  const zoom = useEditor((state) => state.zoom);
  const { w, h } = frame;
  const [top, knob] = [0, -ROTATE_ARM_PX / zoom].map((y) => outOfFrame(frame, { x: w / 2, y }));
  const grips = GRIPS.filter(({ x, y }) => (x !== 0 || w * zoom > CROWDED_PX) && (y !== 0 || h * zoom > CROWDED_PX));
  return (
    <>
      {top && knob && nodes.every(canTurn) && (
        <>
          <line x1={top.x} y1={top.y} x2={knob.x} y2={knob.y} className={styles.outline} />
          <Handle name="rotate" at={knob} cursor={ROTATE_CURSOR} drag={rotating}>
            <circle r={8} />
            <g transform="scale(0.5) translate(-12 -12)" stroke={ROTATE_ARROW.color}>
              <path d={ROTATE_ARROW.arc} fill="none" strokeWidth={2.4} />
              <path d={ROTATE_ARROW.head} fill={ROTATE_ARROW.color} />
            </g>
          </Handle>
        </>
      )}
      {grips.map((grip) => {
        const name = `${grip.x},${grip.y}`;
        const cursor = resizeCursor(frame.rotationDeg + Math.atan2(grip.y, grip.x) / RADIANS_PER_DEGREE);
        const at = outOfFrame(frame, { x: (w * (grip.x + 1)) / 2, y: (h * (grip.y + 1)) / 2 });
        return (
          <Handle key={name} name={name} at={at} cursor={cursor} drag={(press) => resizing(press, grip, cursor)}>
            <circle r={4.5} />
          </Handle>
        );
      })}
    </>
  );
}

export function EndHandles({ line }: { readonly line: RenderNode }) {
  if (!isShape(line)) return null;
  const [start, end] = endsOf(line);
  return (["start", "end"] as const).map((side) => (
    <Handle key={side} name={side} at={{ start, end }[side]} cursor="crosshair" drag={() => draggingEnd(line, side)}>
      <circle r={4.5} />
    </Handle>
  ));
}

export function AdjustHandles({ slide, node }: { readonly slide: RenderSlide; readonly node: RenderNode }) {
  const frame = frameOnSlide(slide, node.sourceId);
  if (!frame || !isShape(node)) return null;
  return placedHandles(node, frame).map((handle, index) => {
    const name = `adjust-${index}`;
    return (
      <Handle
        key={name}
        name={name}
        at={handle.at}
        cursor="pointer"
        drag={(at) => adjusting(at, node.sourceId, handle)}
      >
        <path d="M0 -5.5L5.5 0L0 5.5L-5.5 0Z" className={styles.adjust} />
      </Handle>
    );
  });
}
