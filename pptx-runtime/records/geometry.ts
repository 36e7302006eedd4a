/** Positions and sizes, either in EMU or in the pixels of the slide in the page. */
import { z } from "zod";
import {
  finiteNumber,
  fitWidth,
  flag,
  fraction,
  map,
  nonNegative,
  nonNegativeInteger,
  positive,
  record,
  sourceId,
} from "./scalars.ts";

export const sizeEmu = record({ cx: positive, cy: positive });
export const emuPoint = record({ x: finiteNumber, y: finiteNumber });
export const emuRect = record({ ...emuPoint.shape, cx: nonNegative, cy: nonNegative });
export const sides = record({ l: finiteNumber, t: finiteNumber, r: finiteNumber, b: finiteNumber });
/** The part that is cropped from each side, as fractions. */
export const cropRect = record({ l: fraction, t: fraction, r: fraction, b: fraction });

export const onSlide = { slideIndex: nonNegativeInteger };
export const onElement = { ...onSlide, sourceId };
/**
 * The top-level group that contains the element. The element's frame is still relative to the slide: it is the corner
 * of the group's box plus the position within it, without the group's rotation and flips.
 */
export const inGroup = { groupId: sourceId.optional() };
export const boxPx = { xPx: finiteNumber, yPx: finiteNumber, wPx: nonNegative, hPx: nonNegative };
export const atFitWidth = { fitWidthPx: fitWidth };
export const framePx = { ...boxPx, ...atFitWidth };

/** A position. With `preview`, the answer is a preview during a gesture, and nothing is changed. */
export const placement = { ...framePx, rotationDeg: finiteNumber, preview: flag.optional() };
export const transform = record({ ...onElement, ...inGroup, ...placement });
export const shapeAdjust = record({
  ...onElement,
  ...inGroup,
  adjust: map(finiteNumber, 256),
  preview: flag.optional(),
});

/** A connection site of a shape. Null disconnects the end. */
export const connectorRef = record({ targetId: sourceId, idx: nonNegativeInteger }).nullable();
export const flipAxis = z.enum(["h", "v"]);
export const stackDirection = z.enum(["front", "back", "forward", "backward"]);

export type SizeEmu = z.infer<typeof sizeEmu>;
export type CropRect = z.infer<typeof cropRect>;
