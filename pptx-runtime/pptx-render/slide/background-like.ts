/** Many decks paint their background with a picture or a rectangle over the whole page. */
import { EMU_PER_PX } from "../../../shared/index.ts";
import {
  type EmuRect,
  hasVisibleText,
  type ShapeElement,
  type SlideElement,
  type SlideSize,
  strokeInvisible,
} from "../../pptx-engine/index.ts";

const COVER_TOL = 2 * EMU_PER_PX;
/** In page areas; something larger is artwork that bleeds over the edges. */
const MAX_COVER_AREA = 1.5;

export function isBackgroundLikeElement(element: SlideElement, size: SlideSize): boolean {
  if (element.transform.rot !== 0 || !coversPage(element.transform.offset, size)) return false;
  if (element.type === "picture") return !element.media && strokeInvisible(element.stroke);
  return (element.type === "shape" || element.type === "text") && isPlainPanel(element);
}

function coversPage({ x, y, cx, cy }: EmuRect, page: SlideSize): boolean {
  const reachesEdges = Math.max(x, y, page.cx - x - cx, page.cy - y - cy) <= COVER_TOL;
  return reachesEdges && cx * cy <= page.cx * page.cy * MAX_COVER_AREA;
}

function isPlainPanel(shape: ShapeElement): boolean {
  const { placeholder, fill, presetGeometry = "rect", customGeometry, stroke } = shape;
  const painted = fill?.type === "solid" || fill?.type === "gradient" || fill?.type === "image";
  const rectangular = presetGeometry === "rect" && !customGeometry;
  return !placeholder && painted && rectangular && strokeInvisible(stroke) && !hasVisibleText(shape);
}
