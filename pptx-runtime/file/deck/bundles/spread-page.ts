/** Spreads a page over a larger area in one direction, without resizing its elements. */
import { fractionSides, type Sides } from "../../../../ooxml/drawing/portable.ts";
import {
  ownChildrenXml,
  parseXml,
  patchAttrs,
  rewriteChildren,
  rewriteElement,
  type XmlElement,
} from "../../../../ooxml/index.ts";
import { EMU_PER_PX, sumOf } from "../../../../shared/index.ts";
import type { SlideSize } from "../../package/index.ts";
import { patchPictureSrcRect } from "../../patch/index.ts";
import { fitFrame, SHAPES } from "./fit-frame.ts";

/** The extent of an element or a row of them, across or down the page. */
interface Extent {
  readonly start: number;
  readonly end: number;
}

interface Frame {
  readonly x: Extent;
  readonly y: Extent;
}

/** The tolerance for elements that are meant to reach an edge. */
const TOLERANCE = EMU_PER_PX;
const NO_CROP: Sides = { l: 0, t: 0, r: 0, b: 0 };

/** Spreads a page. Elements from edge to edge are widened, if they are plain rectangles or pictures. */
export function spreadPage(slideXml: string, page: SlideSize, room: SlideSize): string {
  const [spareX, spareY] = [room.cx - page.cx, room.cy - page.cy];
  return rewriteElement(slideXml, "p:spTree", (tree) => {
    const shapes = ownChildrenXml(tree, SHAPES).map((xml) => parseXml(xml).children[0]);
    const frames = shapes.map(frameOf);
    const across = shiftsOf(
      frames.map((frame) => frame?.x),
      page.cx,
      spareX,
    );
    const down = shiftsOf(
      frames.map((frame) => frame?.y),
      page.cy,
      spareY,
    );
    return rewriteChildren(tree, SHAPES, (xml, index) => {
      const [shape, frame] = [shapes[index], frames[index]];
      const wider = frame && spans(frame.x, page.cx) ? spareX : 0;
      const higher = frame && spans(frame.y, page.cy) ? spareY : 0;
      if (frame && shape && (wider || higher) && isUprightRectangle(shape))
        return grown(xml, shape, frame, wider, higher);
      return fitFrame(xml, { scale: 1, dx: across[index] ?? 0, dy: down[index] ?? 0 });
    });
  });
}

function frameOf(shape: XmlElement | undefined): Frame | undefined {
  const properties = shape?.child("p:spPr") ?? shape?.child("p:grpSpPr");
  const xfrm = shape?.child("p:xfrm") ?? properties?.child("a:xfrm");
  const [off, ext] = [xfrm?.child("a:off"), xfrm?.child("a:ext")];
  if (!off || !ext) return undefined;
  const extent = (start = 0, length = 0) => ({ start, end: start + length });
  return { x: extent(off.int("x"), ext.int("cx")), y: extent(off.int("y"), ext.int("cy")) };
}

function spans({ start, end }: Extent, length: number): boolean {
  return start <= TOLERANCE && end >= length - TOLERANCE;
}

/**
 * The distances by which elements are moved. Those that overlap move together as a row. The additional room is divided
 * between the gaps of the rows, in proportion to their widths.
 */
function shiftsOf(extents: readonly (Extent | undefined)[], length: number, spare: number): number[] {
  const rows: Extent[] = [];
  const moving = extents.filter((extent) => extent !== undefined).filter((extent) => !spans(extent, length));
  for (const { start, end } of moving.sort((a, b) => a.start - b.start)) {
    const last = rows.at(-1);
    if (last && start <= last.end + TOLERANCE) rows.splice(-1, 1, { start: last.start, end: Math.max(last.end, end) });
    else rows.push({ start, end });
  }
  const gaps = [...rows, { start: length, end: length }].map(({ start }, index) => {
    const gap = start - (rows[index - 1]?.end ?? 0);
    return gap > TOLERANCE ? gap : 0;
  });
  const total = sumOf(gaps);
  const shifts = rows.map((_, index) => spare * (total > 0 ? sumOf(gaps.slice(0, index + 1)) / total : 0.5));
  return extents.map((extent) => {
    if (!extent || spans(extent, length)) return spare / 2;
    return shifts[rows.findLastIndex(({ start }) => start <= extent.start)] ?? 0;
  });
}

/** Tells whether a shape is an unrotated rectangle. Other shapes would look different if widened. */
function isUprightRectangle(shape: XmlElement): boolean {
  const properties = shape.child("p:spPr");
  return properties?.child("a:prstGeom")?.attr("prst") === "rect" && !properties.child("a:xfrm")?.int("rot");
}

function grown(xml: string, shape: XmlElement, { x, y }: Frame, wider: number, higher: number): string {
  const [cx, cy] = [x.end - x.start, y.end - y.start];
  const sized = rewriteElement(xml, "a:xfrm", (xfrm) =>
    rewriteChildren(xfrm, ["a:ext"], (ext) =>
      patchAttrs(ext, { cx: Math.round(cx + wider), cy: Math.round(cy + higher) }),
    ),
  );
  if (shape.name !== "p:pic") return sized;
  const srcRect = shape.at("p:blipFill", "a:srcRect");
  return patchPictureSrcRect(
    sized,
    cropFor(srcRect ? fractionSides(srcRect) : NO_CROP, 1 + wider / cx, 1 + higher / cy),
  );
}

/** The cropping of a widened picture. It keeps its proportions, so more of it is cropped in the other direction. */
function cropFor({ l, t, r, b }: Sides, wider: number, higher: number): Sides {
  const cutX = ((1 - l - r) * Math.max(0, 1 - wider / higher)) / 2;
  const cutY = ((1 - t - b) * Math.max(0, 1 - higher / wider)) / 2;
  return { l: l + cutX, t: t + cutY, r: r + cutX, b: b + cutY };
}
