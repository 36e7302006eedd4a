/** Places and sizes: EMU of the file, or pixels of the slide as the page draws it. */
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
/** The fraction cut from each side. */
export const cropRect = record({ l: fraction, t: fraction, r: fraction, b: fraction });

export const onSlide = { slideIndex: nonNegativeInteger };
export const onElement = { ...onSlide, sourceId };
/**
 * The top-level group through which the page addressed the element. A member's frame is still given on the slide: the
 * corner of the group's box plus the member's own box, as if the group were neither turned nor flipped.
 */
export const inGroup = { groupId: sourceId.optional() };
export const boxPx = { xPx: finiteNumber, yPx: finiteNumber, wPx: nonNegative, hPx: nonNegative };
export const atFitWidth = { fitWidthPx: fitWidth };
export const framePx = { ...boxPx, ...atFitWidth };

/** `preview` asks for a rendering of a gesture that is still under way, and commits nothing. */
export const placement = { ...framePx, rotationDeg: finiteNumber, preview: flag.optional() };
export const transform = record({ ...onElement, ...inGroup, ...placement });
export const shapeAdjust = record({
  ...onElement,
  ...inGroup,
  adjust: map(finiteNumber, 256),
  preview: flag.optional(),
});

/** A shape's connection site; null detaches the end. */
export const connectorRef = record({ targetId: sourceId, idx: nonNegativeInteger }).nullable();
export const flipAxis = z.enum(["h", "v"]);
export const stackDirection = z.enum(["front", "back", "forward", "backward"]);

export type SizeEmu = z.infer<typeof sizeEmu>;
export type CropRect = z.infer<typeof cropRect>;
