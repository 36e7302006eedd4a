/** Lowers the rows of a table that has grown over the elements below it, such as a source note. */
import { minOf, sumOf } from "../../../../shared/index.ts";
import type { SlideModel, TableElement } from "../../../file/index.ts";
import type { OpRecord } from "../../../ops/index.ts";
import type { RenderBox, RenderSlide } from "../../../render/index.ts";

/** The gap to what is below, as a share of the page's height. */
const GAP = 0.01;
/** The share of their height that rows keep at least. Lower ones would look cramped. */
const MIN_ROW_HEIGHT = 0.75;

export interface ChangedTable {
  readonly table: TableElement;
  readonly before: TableElement;
}

/**
 * The tables of a slide whose content has changed, but not their position. They are recognised by it, since their ids
 * may be new.
 */
export function changedTables({ elements }: SlideModel, previous: SlideModel): ChangedTable[] {
  const tables = previous.elements.filter((element) => element.type === "table");
  return elements.flatMap((table) => {
    if (table.type !== "table") return [];
    const { x, y } = table.transform.offset;
    const before = tables.find(({ transform: { offset } }) => offset.x === x && offset.y === y);
    return before && before !== table ? { table, before } : [];
  });
}

/** The tables of a slide to which rows or columns were added. */
export function grownTables(slide: SlideModel, previous: SlideModel): ChangedTable[] {
  return changedTables(slide, previous).filter(
    ({ table, before }) =>
      table.rowHeights.length > before.rowHeights.length || table.colWidths.length > before.colWidths.length,
  );
}

export function lowerRowOps(
  grown: readonly ChangedTable[],
  slideIndex: number,
  drawn: RenderSlide,
  drawnBefore: RenderSlide,
): OpRecord[] {
  return grown.flatMap(({ table, before }) => {
    const now = gridBoxOf(drawn, table.id);
    const earlier = gridBoxOf(drawnBefore, before.id);
    if (!now || !earlier) return [];
    const below = drawn.nodes
      .map(({ box }) => box)
      .filter((box) => box.x < now.x + now.w && box.x + box.w > now.x && box.y >= earlier.y + earlier.h);
    const room = minOf(
      below.map(({ y }) => y - now.y - GAP * drawn.heightPx),
      Number.POSITIVE_INFINITY,
    );
    if (room >= now.h || room < MIN_ROW_HEIGHT * now.h) return [];
    const { offset } = table.transform;
    const box = { ...offset, cy: Math.floor((sumOf(table.rowHeights) * room) / now.h) };
    return { op: "setTransform", target: { slide: slideIndex, el: table.id }, box, resizeTableGrid: true };
  });
}

/** The box of a table's rows. Its frame may have another height, which some programs never adjust. */
function gridBoxOf({ nodes }: RenderSlide, id: string): RenderBox | undefined {
  const table = nodes.find(({ sourceId }) => sourceId === id);
  return table?.type === "table" ? { ...table.box, h: table.gridY.at(-1) ?? 0 } : undefined;
}
