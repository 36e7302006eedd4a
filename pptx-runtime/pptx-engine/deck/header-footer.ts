/** The footer, date and number that a slide has placeholders for; what only its layout or master shows doesn't count. */
import { isShapeElement, plainText, type ShapeElement, type SlideModel } from "../model/index.ts";

export interface HeaderFooterState {
  footer: string | null;
  slideNum: boolean;
  date: string | null;
}

export function readHeaderFooter(slide: SlideModel): HeaderFooterState {
  const shapes = slide.elements.filter(isShapeElement);
  const last = (type: string) => shapes.findLast(({ placeholder }) => placeholder === type);
  return { footer: shownText(last("ftr")), slideNum: last("sldNum") !== undefined, date: shownText(last("dt")) };
}

function shownText(shape: ShapeElement | undefined): string | null {
  return (shape && plainText(shape).trim()) || null;
}
