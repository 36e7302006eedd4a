/** Tells which entry of a row an element belongs to, such as the card on which a heading stands. */
import { collectNodeInfos, findNodeInfo, type NodeInfo } from "../../analysis/index.ts";
import type { RenderSlide } from "../../render/index.ts";
import { partsOf, type Row } from "./row.ts";
import { separateRowsOn } from "./separate-rows.ts";

export interface EntryAround {
  /** The element itself, or the group that it is in, and everything that stands with it. */
  readonly elements: readonly NodeInfo[];
  /** The place of the entry in its row or column, counted from 1. */
  readonly place: number;
  readonly count: number;
  readonly isColumn: boolean;
}

/**
 * Returns a function that finds the entries in which an element stands, the smallest first. A line of a list on a card,
 * for example, is an entry of the list, and its card may be one of a row.
 */
export function entriesOn(page: RenderSlide): (id: string) => EntryAround[] {
  const infos = collectNodeInfos(page);
  const rows = separateRowsOn(page).map((row) => ({ row, entries: row.entries.map((_, at) => elementsOf(row, at)) }));
  return (id) => {
    const info = findNodeInfo(infos, id);
    const part = info?.groupId ?? info?.id;
    const around: EntryAround[] = [];
    for (const { row, entries } of rows) {
      const at = entries.findIndex((elements) => elements.some((element) => element.id === part));
      const elements = entries[at];
      const outer = around[0]?.elements;
      const isWithin = !outer || entries.flat().every((element) => outer.includes(element));
      if (elements && isWithin)
        around.unshift({ elements, place: at + 1, count: entries.length, isColumn: row.axis.isColumn });
    }
    return around;
  };
}

function elementsOf(row: Row, at: number): NodeInfo[] {
  const own = row.extras.flatMap(([entry, part]) => (entry === at ? part : []));
  return [...partsOf(row, at), ...own].map(({ info }) => info);
}
