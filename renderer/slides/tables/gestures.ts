/** The gestures within the selected table: choosing cells, and dragging a grid line. */
import type { TableRenderNode } from "../../../pptx-runtime/render/portable.ts";
import { type CellAddress, chooseCells, editor, intoFrame, type Point, reportFailure } from "../editor/index.ts";
import { endTextEditing } from "../text/index.ts";
import { cellNear, type GridLine, offsetAlong, sizesAfterDrag } from "./grid-lines.ts";
import { editTable } from "./selected-table.ts";
import { edgesOf, resizing } from "./tracks.ts";

const DRAG_THRESHOLD_PX = 3;

/** Tells the place of a pointer's event on the slide. */
export type Locate = (event: Pick<MouseEvent, "clientX" | "clientY">) => Point;

interface Gesture {
  move(at: Point): void;
  release(at: Point): unknown;
  leave?(): void;
}

/**
 * Follows the pointer until it is released, or Escape is pressed. The pointer isn't captured, since a press in a text
 * goes on selecting there.
 */
export function follow(locate: Locate, gesture: Gesture): void {
  const listening = new AbortController();
  const options = { signal: listening.signal, capture: true };
  const end = () => {
    listening.abort();
    gesture.leave?.();
  };
  const onUp = (event: PointerEvent) => {
    end();
    Promise.resolve(gesture.release(locate(event))).catch(reportFailure);
  };
  const onKey = (event: KeyboardEvent) => {
    event.preventDefault();
    event.stopPropagation();
    if (event.key === "Escape") end();
  };
  window.addEventListener("pointermove", (event) => gesture.move(locate(event)), options);
  window.addEventListener("pointerup", onUp, options);
  window.addEventListener("pointercancel", end, options);
  window.addEventListener("keydown", onKey, options);
}

/** Chooses cells. Until the pointer has left the cell in which it was pressed, the gesture is a click. */
export function choosing(table: TableRenderNode, from: CellAddress, click?: (at: Point) => void): Gesture {
  let last = from;
  let hasLeft = false;
  return {
    move(at) {
      const cell = cellNear(table, intoFrame(table.box, at));
      if (!cell || (cell.row === last.row && cell.col === last.col)) return;
      last = { row: cell.row, col: cell.col };
      hasLeft = true;
      if (editor.getState().editingCell) endTextEditing();
      chooseCells(table.sourceId, from, last);
    },
    release: (at) => hasLeft || click?.(at),
  };
}

/** Drags a grid line. `show` gets the place where the line would lie, as an offset along its axis. */
export function draggingLine(
  table: TableRenderNode,
  line: GridLine,
  press: Point,
  show: (offset: number | undefined) => void,
): Gesture {
  const { axis, index } = line;
  const offsetOf = (at: Point) => offsetAlong(table, axis, intoFrame(table.box, at));
  const distanceTo = (at: Point) => offsetOf(at) - offsetOf(press);
  return {
    move: (at) => show((edgesOf(table, axis)[index] ?? 0) + (sizesAfterDrag(table, line, distanceTo(at))[0] ?? 0)),
    leave: () => show(undefined),
    release(at) {
      if (Math.abs(distanceTo(at)) * editor.getState().zoom < DRAG_THRESHOLD_PX) return undefined;
      const edits = sizesAfterDrag(table, line, distanceTo(at)).map((px, offset) => resizing(axis, index + offset, px));
      return editTable(table, edits);
    },
  };
}
