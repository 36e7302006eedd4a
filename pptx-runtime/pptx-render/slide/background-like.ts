/** Many decks paint their background with a picture or a rectangle over the whole page. */
import { EMU_PER_PX } from "../../../shared/index.ts";
import type { EmuRect, ShapeElement, SlideElement, SlideSize, StrokeModel } from "../../pptx-engine/index.ts";
import { hasText } from "../text/index.ts";

const COVER_TOL = 2 * EMU_PER_PX;
/** In page areas; something larger is artwork that bleeds over the edges. */
const MAX_COVER_AREA = 1.5;
const TRANSPARENT_RE = /^(?:none|#?[0-9a-f]{6}00)$/i;

export function isBackgroundLikeElement(element: SlideElement, size: SlideSize): boolean {
  if (element.transform.rot !== 0 || !coversPage(element.transform.offset, size)) return false;
  if (element.type === "picture") return !element.media && strokeInvisible(element.stroke);
  return (element.type === "shape" || element.type === "text") && isPlainPanel(element);
}

function coversPage({ x, y, cx, cy }: EmuRect, page: SlideSize): boolean {
  const reachesEdges = Math.max(x, y, page.cx - x - cx, page.cy - y - cy) <= COVER_TOL;
  return reachesEdges && cx * cy <= page.cx * page.cy * MAX_COVER_AREA;
}

function isPlainPanel({
  placeholder,
  fill,
  presetGeometry = "rect",
  customGeometry,
  stroke,
  text,
}: ShapeElement): boolean {
  const painted = fill?.type === "solid" || fill?.type === "gradient" || fill?.type === "image";
  const rectangular = presetGeometry === "rect" && !customGeometry;
  return !placeholder && painted && rectangular && strokeInvisible(stroke) && !text?.paragraphs.some(hasText);
}

function strokeInvisible(stroke: StrokeModel | undefined): boolean {
  if (!stroke || stroke.width === 0 || stroke.fill.type === "none") return true;
  return stroke.fill.type === "solid" && TRANSPARENT_RE.test(stroke.fill.color);
}
