/**
 * A new entry of a row comes with its neighbour's picture. The right one, which the model adds in its place, replaces that
 * picture and gets its frame.
 */
import type { RenderSlide } from "../../../../pptx-runtime/contract/index.ts";
import type { PlacementBox } from "./placement.ts";

/** In px: the model is told rounded places. */
const SAME_PX = 2;

/** The id of the picture that has this box, if the slide shows the same image elsewhere as well. */
export function copiedPictureAt({ nodes }: RenderSlide, { xPx, yPx, wPx, hPx }: PlacementBox): string | undefined {
  const pictures = nodes.flatMap((node) => (node.type === "picture" && !node.decoration ? node : []));
  const isInPlace = ({ box: { x, y, w, h } }: (typeof pictures)[number]) =>
    [x - xPx, y - yPx, w - wPx, h - hPx].every((difference) => Math.abs(difference) <= SAME_PX);
  const picture = pictures.find(isInPlace);
  const isCopied = pictures.some((other) => other !== picture && other.dataUrl === picture?.dataUrl);
  return isCopied && picture?.dataUrl ? picture.sourceId : undefined;
}
