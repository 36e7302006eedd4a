/** Summarises a slide from its model, without rendering it. */
import { compact } from "../../../shared/index.ts";
import type { OutlineElement, OutlineFill, OutlineSlide, OutlineText } from "../../analysis/index.ts";
import type { FillModel, SlideElement, SlideModel, TextBodyModel } from "../../file/index.ts";
import { withSlideNum } from "../../render/index.ts";

/** The outlines of slides. A published slide never changes, so they stay valid until it is moved. */
const outlines = new WeakMap<SlideModel, { readonly index: number; readonly outline: OutlineSlide }>();

export function outlineOf(slide: SlideModel, index: number): OutlineSlide {
  const known = outlines.get(slide);
  if (known?.index === index) return known.outline;
  const outline = compact({
    background: slide.background && outlineFill(slide.background),
    elements: slide.elements.map((element) => outlineElement(withSlideNum(element, index + 1))),
  });
  outlines.set(slide, { index, outline });
  return outline;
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
