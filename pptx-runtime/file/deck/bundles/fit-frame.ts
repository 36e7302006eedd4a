/** Calculates an element's frame after its page has been scaled and moved. */
import { getAttr, intOr, patchAttrs, rewriteChildren } from "../../../../ooxml/index.ts";

export interface Fit {
  readonly scale: number;
  readonly dx: number;
  readonly dy: number;
}

export const SHAPES = ["p:sp", "p:pic", "p:cxnSp", "p:grpSp", "p:graphicFrame"];

/** Fits a frame. The children of a group have their own coordinates, and so are scaled with it. */
export function fitFrame(shape: string, { scale, dx, dy }: Fit): string {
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
