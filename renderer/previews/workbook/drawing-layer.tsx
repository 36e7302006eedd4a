/** Renders the drawings over one part of a grid, clipped to that part. */
import { areasTouch, type CellArea } from "../../../shared/workbook/index.ts";
import { DrawingView } from "./drawings/drawing-view.tsx";
import type { SheetModel } from "./sheet-model.ts";
import styles from "./workbook.module.css";
import "./drawings/drawings.css";

interface DrawingLayerProps {
  readonly model: SheetModel;
  /** The cells of the whole part, and the visible ones. */
  readonly part: CellArea;
  readonly area: CellArea;
}

export function DrawingLayer({ model, part, area }: DrawingLayerProps) {
  const { rows, columns, sheet } = model;
  const edges = model.box(part);
  const shown = sheet.drawings.filter(({ box }) =>
    areasTouch(area, {
      startRow: rows.at(box.top),
      endRow: rows.at(box.top + box.height),
      startColumn: columns.at(box.left),
      endColumn: columns.at(box.left + box.width),
    }),
  );
  if (shown.length === 0) return null;
  return (
    <div className={styles.drawings} style={edges}>
      {shown.map((drawing) => {
        const { top, left } = drawing.box;
        const box = { ...drawing.box, top: top - edges.top, left: left - edges.left };
        return <DrawingView key={drawing.visual.id} drawing={{ ...drawing, box }} />;
      })}
    </div>
  );
}
