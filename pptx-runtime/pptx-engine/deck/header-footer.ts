/** The footer, date and number that a slide has placeholders for; what only its layout or master shows doesn't count. */
import type { ShapeElement, SlideModel } from "../model/index.ts";

export interface HeaderFooterState {
  footer: string | null;
  slideNum: boolean;
  date: string | null;
}

export function readHeaderFooter(slide: SlideModel): HeaderFooterState {
  const shapes = slide.elements.filter(
    (element): element is ShapeElement => element.type === "text" || element.type === "shape",
  );
  const last = (type: string) => shapes.findLast(({ placeholder }) => placeholder === type);
  return { footer: textOf(last("ftr")), slideNum: last("sldNum") !== undefined, date: textOf(last("dt")) };
}

function textOf(shape: ShapeElement | undefined): string | null {
  const lines = shape?.text?.paragraphs.map(({ runs }) => runs.map(({ text }) => text).join(""));
  return lines?.join("\n").trim() || null;
}
