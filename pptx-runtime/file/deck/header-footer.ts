/**
 * Reads and sets the footer, date and number of a slide. Only its own placeholders count, and not those of its layout
 * or master.
 */
import { compact } from "../../../shared/index.ts";
import { isShapeElement, plainText, type ShapeElement, type SlideModel } from "../model/index.ts";

export interface HeaderFooterState {
  footer: string | null;
  slideNum: boolean;
  date: string | null;
  /** The type of the field that always shows the present date. Undefined for a fixed date. */
  dateField?: string;
}

export function readHeaderFooter(slide: SlideModel): HeaderFooterState {
  const shapes = slide.elements.filter(isShapeElement);
  const last = (type: string) => shapes.findLast(({ placeholder }) => placeholder === type);
  const date = last("dt");
  return compact({
    footer: shownText(last("ftr")),
    slideNum: last("sldNum") !== undefined,
    date: shownText(date),
    dateField: date?.text?.paragraphs[0]?.runs[0]?.field,
  });
}

function shownText(shape: ShapeElement | undefined): string | null {
  return (shape && plainText(shape).trim()) || null;
}
