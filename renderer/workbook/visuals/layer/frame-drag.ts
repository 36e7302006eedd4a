/** Moving and resizing a frame over the grid with the pointer. */
import type { PointerEvent as PressEvent } from "react";
import type { Box } from "./placement.ts";

export const CORNERS = ["nw", "n", "ne", "e", "se", "s", "sw", "w"] as const;
export type Corner = (typeof CORNERS)[number];

export interface FrameDrag {
  readonly mode: "move" | "resize";
  readonly corner: Corner;
  readonly startX: number;
  readonly startY: number;
  readonly dx: number;
  readonly dy: number;
}

const MIN_SIDE = 8;
/** How many pixels the pointer may move during a click. */
const STILL = 2;

/** `keepsRatio` holds the proportions while a corner is dragged. */
export function draggedBox(box: Box, { mode, corner, dx, dy }: FrameDrag, keepsRatio: boolean): Box {
  if (mode === "move") return { ...box, left: Math.max(0, box.left + dx), top: Math.max(0, box.top + dy) };
  const [west, north] = [corner.includes("w"), corner.includes("n")];
  const isWide = west || corner.includes("e");
  const isHigh = north || corner.includes("s");
  let width = Math.max(MIN_SIDE, box.width + (isWide ? (west ? -dx : dx) : 0));
  let height = Math.max(MIN_SIDE, box.height + (isHigh ? (north ? -dy : dy) : 0));
  if (keepsRatio && isWide && isHigh && box.width > 0 && box.height > 0) {
    const scale = Math.max(width / box.width, height / box.height);
    width = box.width * scale;
    height = box.height * scale;
  }
  return {
    left: west ? Math.max(0, box.left + box.width - width) : box.left,
    top: north ? Math.max(0, box.top + box.height - height) : box.top,
    width,
    height,
  };
}

const OPPOSITE: Readonly<Record<Corner, Corner>> = {
  nw: "ne",
  ne: "nw",
  w: "e",
  e: "w",
  sw: "se",
  se: "sw",
  n: "n",
  s: "s",
};

/** Converts a drag for a sheet whose columns run from right to left. */
export function mirroredDrag(drag: FrameDrag): FrameDrag {
  return { ...drag, corner: OPPOSITE[drag.corner], dx: -drag.dx };
}

interface DragHandlers {
  /** Called while the frame is being resized. */
  readonly onResize: (drag: FrameDrag) => void;
  /** The argument is undefined if the drag was cancelled or has changed nothing. */
  readonly onEnd: (drag: FrameDrag | undefined) => void;
}

/** Creates a copy of the frame that follows the pointer, even outside of its pane. */
function createGhost(frame: HTMLElement): HTMLElement {
  const { left, top, width, height } = frame.getBoundingClientRect();
  const ghost = document.createElement("div");
  ghost.className = "shape-drag-ghost";
  ghost.inert = true;
  Object.assign(ghost.style, { left: `${left}px`, top: `${top}px`, width: `${width}px`, height: `${height}px` });
  const copy = frame.cloneNode(true);
  if (copy instanceof HTMLElement) {
    const scale = frame.offsetWidth > 0 ? width / frame.offsetWidth : 1;
    Object.assign(copy.style, { left: "0", top: "0", transform: `scale(${scale})`, transformOrigin: "0 0" });
  }
  ghost.append(copy);
  document.body.append(ghost);
  return ghost;
}

function isLeftAlone(target: EventTarget | null): boolean {
  return target instanceof Element && target.closest("button, .chart-editor") !== null;
}

/** Returns whether a drag has begun. */
export function startFrameDrag(press: PressEvent<HTMLElement>, { onResize, onEnd }: DragHandlers): boolean {
  if (press.button !== 0 || isLeftAlone(press.target)) return false;
  press.stopPropagation();
  const frame = press.currentTarget;
  const handle = press.target instanceof Element ? press.target.closest("[data-corner]") : null;
  const corner = CORNERS.find((one) => one === handle?.getAttribute("data-corner"));
  let drag: FrameDrag = {
    mode: corner ? "resize" : "move",
    corner: corner ?? "se",
    startX: press.clientX,
    startY: press.clientY,
    dx: 0,
    dy: 0,
  };
  let ghost: HTMLElement | undefined;
  let hasMoved = false;
  const listening = new AbortController();
  const { signal } = listening;
  frame.setPointerCapture(press.pointerId);
  frame.focus({ preventScroll: true });

  const finish = (result: FrameDrag | undefined) => {
    listening.abort();
    ghost?.remove();
    frame.classList.remove("dragging", "moving");
    onEnd(result);
  };
  const follow = ({ clientX, clientY }: PointerEvent) => {
    drag = { ...drag, dx: clientX - drag.startX, dy: clientY - drag.startY };
    hasMoved ||= Math.abs(drag.dx) > STILL || Math.abs(drag.dy) > STILL;
    if (!hasMoved) return;
    frame.classList.add("dragging");
    if (drag.mode === "resize") return onResize(drag);
    if (!ghost) {
      ghost = createGhost(frame);
      frame.classList.add("moving");
    }
    ghost.style.transform = `translate(${drag.dx}px, ${drag.dy}px)`;
  };
  frame.addEventListener("pointermove", follow, { signal });
  frame.addEventListener("pointerup", () => finish(hasMoved ? drag : undefined), { signal });
  frame.addEventListener("pointercancel", () => finish(undefined), { signal });
  window.addEventListener(
    "keydown",
    (event) => {
      if (event.key !== "Escape") return;
      event.stopPropagation();
      finish(undefined);
    },
    { signal, capture: true },
  );
  return true;
}
