import { patchAttrs } from "../../../../ooxml/index.ts";
import { sumOf } from "../../../../shared/index.ts";
import { materializeSlide, patchSlideXml } from "../../document/index.ts";
import type { OpenedPptx, SlideModel } from "../../model/index.ts";
import { PRESENTATION_PATH } from "../../package/index.ts";
import { listMasterParts, parseMasterPart } from "../../slides/index.ts";
import { rewriteFirst } from "../rewrite.ts";
import { resizeTable } from "../tables/sizing.ts";

/**
 * Changes the page size, rounded to whole EMU, and scales the frames on all slides, masters and layouts, and the
 * columns and rows of tables. Fonts and line widths keep their sizes. Returns false if the size is unchanged.
 */
export function setSlideSize(opened: OpenedPptx, width: number, height: number): boolean {
  const { archive, deck } = opened;
  const size = { cx: Math.round(width), cy: Math.round(height) };
  if (size.cx === deck.size.cx && size.cy === deck.size.cy) return false;
  const xml = rewriteFirst(archive.readText(PRESENTATION_PATH) ?? "", "p:sldSz", (tag) => patchAttrs(tag, size));
  if (xml === null) return false;
  const [sx, sy] = [size.cx / deck.size.cx, size.cy / deck.size.cy];
  archive.writeText(PRESENTATION_PATH, xml);
  deck.size = size;

  // All parts are read before the first one is written. Otherwise, a layout would inherit a position that was already
  // scaled in its master.
  const templates = listMasterParts(archive).flatMap(({ partPath }) => parseMasterPart(archive, partPath) ?? []);
  for (const template of templates) {
    if (scaleElements(template, sx, sy)) archive.writeText(template.path, patchSlideXml(template));
  }
  for (const [index, slide] of deck.slides.entries()) {
    scaleElements(slide, sx, sy);
    materializeSlide(opened, index);
  }
  return true;
}

/** Scales all elements. Returns whether there were any with a size. */
function scaleElements(slide: SlideModel, sx: number, sy: number): boolean {
  const sized = slide.elements.filter(({ transform: { offset } }) => offset.cx !== 0 || offset.cy !== 0);
  for (const element of sized) {
    const { x, y, cx, cy } = element.transform.offset;
    const offset = { x: Math.round(x * sx), y: Math.round(y * sy), cx: Math.round(cx * sx), cy: Math.round(cy * sy) };
    // A table is as large as its grid, whatever its frame says.
    if (element.type === "table") {
      resizeTable(slide, element.id, sumOf(element.colWidths) * sx, sumOf(element.rowHeights) * sy);
    }
    element.transform = { ...element.transform, offset };
    element.dirtyTransform = true;
  }
  return sized.length > 0;
}
