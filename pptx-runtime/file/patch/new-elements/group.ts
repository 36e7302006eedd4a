import type { EmuRect, SlideElement, SlideModel } from "../../model/index.ts";
import { offsetXml } from "../geometry/transform.ts";
import { newCNvPrXml, nextCNvPrId } from "./insertion.ts";

/** The box around the unrotated frames of one or more elements. */
export function calcBoundingBox(elements: readonly SlideElement[]): EmuRect {
  const frames = elements.map((element) => element.transform.offset);
  const x = Math.min(...frames.map((frame) => frame.x));
  const y = Math.min(...frames.map((frame) => frame.y));
  const right = Math.max(...frames.map((frame) => frame.x + frame.cx));
  const bottom = Math.max(...frames.map((frame) => frame.y + frame.cy));
  return { x, y, cx: right - x, cy: bottom - y };
}

/**
 * The XML of a group. Its own coordinates are those of the slide, so that the positions of the children stay the same.
 */
export function buildGrpSpXml(slide: SlideModel, box: EmuRect, childrenXml: string): string {
  const id = nextCNvPrId(slide);
  const frame = offsetXml(box);
  const childSpace = frame.replace("<a:off", "<a:chOff").replace("<a:ext", "<a:chExt");
  return (
    `<p:grpSp><p:nvGrpSpPr>${newCNvPrXml(id, `Group ${id}`)}<p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr>` +
    `<p:grpSpPr><a:xfrm>${frame}${childSpace}</a:xfrm></p:grpSpPr>${childrenXml}</p:grpSp>`
  );
}
