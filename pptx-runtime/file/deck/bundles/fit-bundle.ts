/** A copied slide for a deck of another size: as large as fits, and in the middle, as if the page were a picture. */
import { getAttr, intOr, patchAttrs, rewriteChildren, rewriteElement } from "../../../../ooxml/index.ts";
import { compact, mapValues } from "../../../../shared/index.ts";
import { LAYOUT_PART_RE, MASTER_PART_RE, type SlideSize } from "../../package/index.ts";
import type { SlideBundle } from "./bundle.ts";

interface Fit {
  readonly scale: number;
  readonly dx: number;
  readonly dy: number;
}

const SHAPES = ["p:sp", "p:pic", "p:cxnSp", "p:grpSp", "p:graphicFrame"];

/** What a frame doesn't stretch: attributes by the elements that have them, and the step to which each is rounded. */
const LENGTHS: readonly (readonly [elements: string, attribute: string, step: number])[] = [
  ["a:(?:rPr|endParaRPr|defRPr)", "sz", 50],
  ["a:(?:pPr|lvl\\dpPr)", "marL", 1],
  ["a:(?:pPr|lvl\\dpPr)", "indent", 1],
  ["a:gridCol", "w", 1],
  ["a:tr", "h", 1],
  ["a:ln[LRTB]?", "w", 1],
];

/** Placeholders that take their place from a layout of the deck they are pasted into go on doing so. */
export function fitSlideBundle(bundle: SlideBundle, size: SlideSize): SlideBundle {
  const { slideSize: from, chain } = bundle;
  if (!from || (from.cx === size.cx && from.cy === size.cy)) return bundle;
  const scale = Math.min(size.cx / from.cx, size.cy / from.cy);
  const fit = { scale, dx: (size.cx - from.cx * scale) / 2, dy: (size.cy - from.cy * scale) / 2 };
  const isTemplate = (path: string) => LAYOUT_PART_RE.test(path) || MASTER_PART_RE.test(path);
  const fitPart = (base64: string, path: string) =>
    isTemplate(path) ? Buffer.from(fitPage(Buffer.from(base64, "base64").toString(), fit)).toString("base64") : base64;
  return compact({
    ...bundle,
    slideSize: size,
    slideXml: fitPage(bundle.slideXml, fit),
    chain: chain && { ...chain, parts: mapValues(chain.parts, fitPart) },
  });
}

function fitPage(xml: string, fit: Fit): string {
  const placed = rewriteElement(xml, "p:spTree", (tree) => fitShapes(tree, fit));
  return fit.scale === 1 ? placed : LENGTHS.reduce((text, length) => scaleLengths(text, length, fit.scale), placed);
}

function fitShapes(holder: string, fit: Fit): string {
  const fitted = rewriteChildren(holder, SHAPES, (shape) => fitFrame(shape, fit));
  return rewriteChildren(fitted, ["mc:AlternateContent"], (alternatives) =>
    rewriteChildren(alternatives, ["mc:Choice", "mc:Fallback"], (branch) => fitShapes(branch, fit)),
  );
}

/** A group's children lie in its child space, and so follow it. */
function fitFrame(shape: string, { scale, dx, dy }: Fit): string {
  const scaled = (tag: string, attribute: string, shift = 0) =>
    Math.round(intOr(getAttr(tag, attribute), 0) * scale + shift);
  const fitTransform = (xfrm: string) => {
    const moved = rewriteChildren(xfrm, ["a:off"], (off) =>
      patchAttrs(off, { x: scaled(off, "x", dx), y: scaled(off, "y", dy) }),
    );
    return rewriteChildren(moved, ["a:ext"], (ext) =>
      patchAttrs(ext, { cx: scaled(ext, "cx"), cy: scaled(ext, "cy") }),
    );
  };
  return rewriteChildren(rewriteChildren(shape, ["p:xfrm"], fitTransform), ["p:spPr", "p:grpSpPr"], (properties) =>
    rewriteChildren(properties, ["a:xfrm"], fitTransform),
  );
}

function scaleLengths(xml: string, [elements, attribute, step]: (typeof LENGTHS)[number], scale: number): string {
  const pattern = new RegExp(`(<${elements}\\s[^>]*?\\b${attribute}=")(-?\\d+)`, "g");
  return xml.replace(pattern, (_, before: string, length: string) => {
    return `${before}${Math.round((Number(length) * scale) / step) * step}`;
  });
}
