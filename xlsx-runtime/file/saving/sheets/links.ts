import { xmlTag } from "../../../../ooxml/index.ts";
import {
  areaAddress,
  areaContains,
  cellAddress,
  isInOrder,
  parseArea,
  type WorkbookHyperlinkEdit,
} from "../../../../shared/workbook/index.ts";
import { type Draft, incomingFormula, SHEET_ORDER, worksheetOf } from "../draft/draft.ts";
import { XmlNode } from "../draft/node.ts";

/** "#Data!A1" and "Data!A1" lead into the workbook. */
const PLACE = /^#(.+)$|^((?:'.+'|[^:/\\]+)![$A-Za-z\d:]+)$/;

export function applyLinkEdit(draft: Draft, { sheetId, row, column, target }: WorkbookHyperlinkEdit): void {
  const [{ parts }, { frame, path }] = [draft, worksheetOf(draft, sheetId)];
  for (const link of frame.find("hyperlink")) {
    const area = parseArea(link.attr("ref"));
    if (!area || !areaContains(area, row, column)) continue;
    // A link over several cells stays on the others.
    const line = { ...area, startRow: row, endRow: row };
    const rest = [
      { ...area, endRow: row - 1 },
      { ...area, startRow: row + 1 },
      { ...line, endColumn: column - 1 },
      { ...line, startColumn: column + 1 },
    ];
    for (const piece of rest.filter(isInOrder))
      frame.ensure("hyperlinks").add(XmlNode.parse(String(link)).set({ ref: areaAddress(piece), "xr:uid": null }));
    link.prune();
    const [id] = link.linkIds;
    if (id && !frame.find("hyperlink").some(({ linkIds }) => linkIds.includes(id)))
      parts.unlink(path, (other) => other.id === id);
  }
  if (target === null) return;
  const [, marked, place = marked] = PLACE.exec(target) ?? [];
  if (!place) parts.declareLinks(frame);
  const leads = place
    ? { location: incomingFormula(draft, place) }
    : { "r:id": parts.link(path, "hyperlink", target.replaceAll(" ", "%20"), true) };
  frame.ensure("hyperlinks", SHEET_ORDER).add(xmlTag("hyperlink", { ref: cellAddress(row, column), ...leads }));
}
