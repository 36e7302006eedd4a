/** Fits a page's XML to another size: as large as possible and centred, like a picture. */
import { rewriteChildren, rewriteElement } from "../../../../ooxml/index.ts";
import type { SlideSize } from "../../package/index.ts";
import { type Fit, fitFrame, SHAPES } from "./fit-frame.ts";
import { spreadPage } from "./spread-page.ts";

/** The lengths that aren't scaled with a frame: attributes by their elements, and the step to which each is rounded. */
const LENGTHS: readonly (readonly [elements: string, attribute: string, step: number])[] = [
  ["a:(?:rPr|endParaRPr|defRPr)", "sz", 50],
  ["a:spcPts", "val", 1],
  ["a:(?:pPr|lvl\\dpPr)", "marL", 1],
  ["a:(?:pPr|lvl\\dpPr)", "indent", 1],
  ["a:bodyPr", "lIns", 1],
  ["a:bodyPr", "tIns", 1],
  ["a:bodyPr", "rIns", 1],
  ["a:bodyPr", "bIns", 1],
  ["a:gridCol", "w", 1],
  ["a:tr", "h", 1],
  ["a:ln[LRTB]?", "w", 1],
];

export function fitBetween(from: SlideSize, to: SlideSize): Fit {
  const scale = Math.min(to.cx / from.cx, to.cy / from.cy);
  return { scale, dx: (to.cx - from.cx * scale) / 2, dy: (to.cy - from.cy * scale) / 2 };
}

export function fitPage(xml: string, fit: Fit): string {
  const placed = rewriteElement(xml, "p:spTree", (tree) => fitShapes(tree, fit));
  return fit.scale === 1 ? placed : LENGTHS.reduce((text, length) => scaleLengths(text, length, fit.scale), placed);
}

/**
 * Fits a page that doesn't share its design with others. If the proportions differ, it is spread over the whole new
 * size.
 */
export function fitDesignedPage(xml: string, from: SlideSize, to: SlideSize): string {
  if (from.cx === to.cx && from.cy === to.cy) return xml;
  const { scale } = fitBetween(from, to);
  return fitPage(spreadPage(xml, from, { cx: to.cx / scale, cy: to.cy / scale }), { scale, dx: 0, dy: 0 });
}

function fitShapes(holder: string, fit: Fit): string {
  const fitted = rewriteChildren(holder, SHAPES, (shape) => fitFrame(shape, fit));
  return rewriteChildren(fitted, ["mc:AlternateContent"], (alternatives) =>
    rewriteChildren(alternatives, ["mc:Choice", "mc:Fallback"], (branch) => fitShapes(branch, fit)),
  );
}

function scaleLengths(xml: string, [elements, attribute, step]: (typeof LENGTHS)[number], scale: number): string {
  const pattern = new RegExp(`(<${elements}\\s[^>]*?\\b${attribute}=")(-?\\d+)`, "g");
  return xml.replace(pattern, (_, before: string, length: string) => {
    return `${before}${Math.round((Number(length) * scale) / step) * step}`;
  });
}
