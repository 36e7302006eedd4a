/** Summarises a slide from its model, without rendering it. */
import { compact, getOrCreate } from "../../../shared/index.ts";
import type { OutlineElement, OutlineFill, OutlineSlide, OutlineText } from "../../analysis/index.ts";
import type { FillModel, SlideElement, SlideModel, TextBodyModel } from "../../file/index.ts";

/** The outlines of slides. A published slide never changes, so they stay valid. */
const outlines = new WeakMap<SlideModel, OutlineSlide>();

export function outlineOf(slide: SlideModel): OutlineSlide {
  return getOrCreate(outlines, slide, () =>
    compact({
      background: slide.background && outlineFill(slide.background),
      elements: slide.elements.map(outlineElement),
    }),
  );
}

function outlineElement(element: SlideElement): OutlineElement {
  const stroke = "stroke" in element ? element.stroke : undefined;
  return compact({
    id: element.id,
    type: element.type,
    box: { ...element.transform.offset },
    fill: "fill" in element && element.fill ? outlineFill(element.fill) : undefined,
    stroke: stroke?.fill && { fill: outlineFill(stroke.fill), width: stroke.width },
    text: "text" in element && element.text ? outlineText(element.text) : undefined,
  });
}

function outlineFill(fill: FillModel): OutlineFill {
  return compact({
    type: fill.type,
    color: "color" in fill ? fill.color : undefined,
    stops: "stops" in fill ? fill.stops.length : undefined,
  });
}

function outlineText({ autofit, fontScale = 1, paragraphs }: TextBodyModel): OutlineText {
  return {
    autofit,
    fontScale,
    paragraphs: paragraphs.map(({ runs }) => ({
      runs: runs.map(({ text, fontSize, color }) => compact({ text, fontSize, color })),
    })),
  };
}
