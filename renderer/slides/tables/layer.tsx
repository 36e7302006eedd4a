/** The stage's layer over the selected table. Its rim is left to the stage, which moves the table by it. */
import { type PointerEvent, useEffect, useRef, useState } from "react";
import type { TableRenderNode } from "../../../pptx-runtime/render/portable.ts";
import {
  activeRange,
  boundsOfPoints,
  cellsIn,
  chooseCells,
  editor,
  frameStyle,
  intoFrame,
  useEditor,
} from "../editor/index.ts";
import { beginTextEditing, endTextEditing } from "../text/index.ts";
import { choosing, draggingLine, follow, type Locate } from "./gestures.ts";
import { cellNear, lineNear, offsetAlong } from "./grid-lines.ts";
import { targetOf } from "./selected-table.ts";
import styles from "./tables.module.css";
import type { Axis } from "./tracks.ts";

const LINE_REACH_PX = 4;
const CURSORS = { row: "row-resize", col: "col-resize" } as const;

export function TableLayer() {
  const table = useEditor((state) => (state.tool.kind === "select" ? targetOf(state)?.table : undefined));
  return table && <TableSurface table={table} />;
}

function locatorFor(element: Element): Locate {
  return ({ clientX, clientY }) => {
    const { left, top } = (element.closest("[data-slide]") ?? element).getBoundingClientRect();
    const { zoom } = editor.getState();
    return { x: (clientX - left) / zoom, y: (clientY - top) / zoom };
  };
}

function TableSurface({ table }: { readonly table: TableRenderNode }) {
  const surface = useRef<HTMLDivElement>(null);
  const [guide, setGuide] = useState<{ axis: Axis; offset: number }>();
  const { sourceId } = table;

  // A drag that starts in the text being typed becomes a choice of cells when it leaves that cell.
  useEffect(() => {
    function onPress({ target, button }: globalThis.PointerEvent): void {
      const { editingCell } = editor.getState();
      const isInText = target instanceof HTMLElement && target.isContentEditable && target.closest("[data-layers]");
      if (button !== 0 || !editingCell || !isInText || !surface.current) return;
      follow(locatorFor(surface.current), choosing(table, editingCell));
    }
    window.addEventListener("pointerdown", onPress, true);
    return () => window.removeEventListener("pointerdown", onPress, true);
  }, [table]);

  function aimOf(event: PointerEvent) {
    const locate = locatorFor(event.currentTarget);
    const at = locate(event);
    const own = intoFrame(table.box, at);
    return {
      locate,
      at,
      cell: cellNear(table, own),
      line: lineNear(table, own, LINE_REACH_PX / editor.getState().zoom),
    };
  }

  function onPress(event: PointerEvent): void {
    const { locate, at, cell, line } = aimOf(event);
    if (event.button !== 0 || !cell) return;
    const pressed = { row: cell.row, col: cell.col };
    const { editingCell, chosenCells } = editor.getState();
    const anchor = event.shiftKey ? (editingCell ?? chosenCells?.from ?? pressed) : undefined;
    endTextEditing();
    if (anchor) {
      chooseCells(sourceId, anchor, pressed);
      follow(locate, choosing(table, anchor));
    } else if (line) {
      const show = (offset?: number) => setGuide(offset === undefined ? undefined : { axis: line.axis, offset });
      follow(locate, draggingLine(table, line, at, show));
    } else {
      const type = () => beginTextEditing({ sourceId, ...pressed }, at);
      follow(locate, choosing(table, pressed, type));
    }
  }

  function onHover(event: PointerEvent<HTMLElement>): void {
    if (event.buttons !== 0) return;
    const { line } = aimOf(event);
    event.currentTarget.style.cursor = line ? CURSORS[line.axis] : "text";
  }

  return (
    <div style={frameStyle(table.box)}>
      <ChosenCells table={table} />
      <div ref={surface} className={styles.surface} onPointerDown={onPress} onPointerMove={onHover} />
      {guide && (
        <div
          className={styles.guide}
          data-axis={guide.axis}
          style={
            guide.axis === "row"
              ? { top: guide.offset }
              : { left: offsetAlong(table, "col", { x: guide.offset, y: 0 }) }
          }
        />
      )}
    </div>
  );
}

function ChosenCells({ table }: { readonly table: TableRenderNode }) {
  const chosen = useEditor((state) => (state.editingCell ? null : state.chosenCells));
  const range = chosen && activeRange(editor.getState(), table);
  if (!range) return null;
  const corners = cellsIn(table, range).flatMap(({ x, y, w, h }) => [
    { x, y },
    { x: x + w, y: y + h },
  ]);
  const { x, y, w, h } = boundsOfPoints(corners);
  return <div className={styles.chosen} style={{ left: x, top: y, width: w, height: h }} data-testid="chosen-cells" />;
}
