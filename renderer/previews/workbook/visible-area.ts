/** Computes the visible rows and columns of a scrolled grid. */
import { type RefObject, useLayoutEffect, useState } from "react";
import { type CellArea, isSameArea } from "../../../shared/workbook/index.ts";
import type { SheetModel } from "./sheet-model.ts";

/** Rows within this distance of the edges are also rendered, so that they are ready when the grid is scrolled. */
const MARGIN = 400;
/** The area changes in steps of several rows. Otherwise, the grid would be rendered for every scrolled pixel. */
const ROW_STEP = 8;
const COLUMN_STEP = 4;

function areaInSight(model: SheetModel, { scrollTop, scrollLeft, clientHeight, clientWidth }: HTMLElement): CellArea {
  const { rows, columns } = model;
  const down = (index: number, step: number) => Math.floor(index / step) * step;
  return {
    startRow: down(rows.at(scrollTop - MARGIN), ROW_STEP),
    endRow: Math.min(down(rows.at(scrollTop + clientHeight + MARGIN), ROW_STEP) + ROW_STEP, rows.count) - 1,
    startColumn: down(columns.at(scrollLeft - MARGIN), COLUMN_STEP),
    endColumn:
      Math.min(down(columns.at(scrollLeft + clientWidth + MARGIN), COLUMN_STEP) + COLUMN_STEP, columns.count) - 1,
  };
}

export function useVisibleArea(model: SheetModel, scroller: RefObject<HTMLElement | null>): CellArea | undefined {
  const [seen, setSeen] = useState<{ readonly model: SheetModel; readonly area: CellArea }>();
  useLayoutEffect(() => {
    const element = scroller.current;
    if (!element) return;
    const look = () => {
      const area = areaInSight(model, element);
      setSeen((before) => (before?.model === model && isSameArea(before.area, area) ? before : { model, area }));
    };
    look();
    element.addEventListener("scroll", look, { passive: true });
    const observer = new ResizeObserver(look);
    observer.observe(element);
    return () => {
      element.removeEventListener("scroll", look);
      observer.disconnect();
    };
  }, [model, scroller]);
  return seen?.model === model ? seen.area : undefined;
}
