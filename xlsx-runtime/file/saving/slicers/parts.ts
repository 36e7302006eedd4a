/**
 * A slicer has a cache that the workbook lists and that names the table or the pivots which it filters, an entry in a
 * part of its sheet, and a frame in the sheet's drawing. A timeline is built alike, and counts as a slicer here.
 */
import type { Draft, DraftSheet } from "../draft/draft.ts";
import type { XmlNode } from "../draft/node.ts";

export function slicerCaches({ parts, bookPath }: Draft) {
  return parts
    .links(bookPath)
    .filter(({ kind, target }) => (kind === "slicerCache" || kind === "timelineCache") && parts.has(target))
    .map((link) => ({ link, root: parts.tree(link.target) }));
}

export function slicersOf({ parts }: Draft, sheet: DraftSheet) {
  return parts
    .links(sheet.path)
    .filter(({ kind, target }) => (kind === "slicer" || kind === "timeline") && parts.has(target))
    .flatMap((link) => {
      const root = parts.tree(link.target);
      return root.all(link.kind).map((node) => ({ link, root, node }));
    });
}

/** The objects of a sheet's drawing that show a slicer, each with the element that names it. */
export function framesOf({ parts }: Draft, sheet: DraftSheet, slicer: XmlNode) {
  return parts
    .linked(sheet.path, "drawing")
    .flatMap((path) => parts.tree(path).children)
    .flatMap((object) =>
      object
        .find("slicer", "timeslicer")
        .filter((mention) => mention.attr("name") === slicer.attr("name"))
        .map((mention) => ({ object, mention })),
    );
}
