/** Where the outline of a set of cells runs. A merged cell is drawn with the lines of its top left `a:tc`. */

import { findElement, parseXml, sliceSpan, type XmlElement } from "../../../../ooxml/index.ts";
import { parseCellSpans, tableRowGridCols } from "../../model/index.ts";
import type { CellEdge } from "./cell-properties.ts";
import type { CellAddress } from "./style-edit.ts";

/** The grid rows and columns that a cell covers; `bottom` and `right` lie just outside it. */
interface CellArea {
  readonly address: CellAddress;
  readonly top: number;
  readonly left: number;
  readonly bottom: number;
  readonly right: number;
}

/** For each cell of each row, the edges beyond which lies no selected cell. */
export function outlineEdges(xml: string, isSelected: (cell: CellAddress) => boolean): CellEdge[][][] {
  const span = findElement(xml, "a:tbl");
  const table = span && parseXml(sliceSpan(xml, span)).child("a:tbl");
  const areas = table ? cellAreas(table) : [];
  const inside = areas.map(() => new Set<number>());
  for (const { top, left, bottom, right } of areas.flat().filter(({ address }) => isSelected(address))) {
    for (const columns of inside.slice(top, bottom)) for (let col = left; col < right; col++) columns.add(col);
  }
  const edge = (name: CellEdge, row: number, col: number) => (inside[row]?.has(col) ? [] : [name]);
  return areas.map((cells) =>
    cells.map(({ top, left, bottom, right }) => [
      ...edge("a:lnL", top, left - 1),
      ...edge("a:lnR", top, right),
      ...edge("a:lnT", top - 1, left),
      ...edge("a:lnB", bottom, left),
    ]),
  );
}

function cellAreas(table: XmlElement): CellArea[][] {
  const columnCount = table.child("a:tblGrid")?.all("a:gridCol").length || 1;
  return table.all("a:tr").map((tr, row) => {
    const cells = tr.all("a:tc").map(parseCellSpans);
    const lefts = tableRowGridCols(cells);
    return cells.map(({ gridSpan = 1, rowSpan = 1 }, col) => {
      const left = lefts[col] ?? col;
      const right = left + Math.min(gridSpan, columnCount);
      return { address: { row, col }, top: row, left, bottom: row + rowSpan, right };
    });
  });
}
