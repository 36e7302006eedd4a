/** Many decks paint their background with a picture or a rectangle over the whole page. */
import {
  coversPage,
  hasVisibleText,
  isShapeElement,
  type ShapeElement,
  type SlideElement,
  type SlideSize,
  strokeInvisible,
} from "../../file/index.ts";

/** In page areas; something larger is artwork that bleeds over the edges. */
const MAX_COVER_AREA = 1.5;

export function isBackgroundLikeElement(element: SlideElement, size: SlideSize): boolean {
  if (element.transform.rot !== 0 || !coversPage(element.transform.offset, size, MAX_COVER_AREA)) return false;
  if (element.type === "picture") return !element.media && strokeInvisible(element.stroke);
  return isShapeElement(element) && isPlainPanel(element);
}

function isPlainPanel(shape: ShapeElement): boolean {
  const { placeholder, fill, presetGeometry = "rect", customGeometry, stroke } = shape;
  const painted = fill?.type === "solid" || fill?.type === "gradient" || fill?.type === "image";
  const rectangular = presetGeometry === "rect" && !customGeometry;
  return !placeholder && painted && rectangular && strokeInvisible(stroke) && !hasVisibleText(shape);
}
