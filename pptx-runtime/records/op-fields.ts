/** The fields that many ops have. */
import { z } from "zod";
import { sides } from "./geometry.ts";
import { gradientPath, gradientStops, lineStyle } from "./paint.ts";
import {
  boundedString,
  color,
  filePath,
  finiteNumber,
  flag,
  nonNegative,
  nonNegativeInteger,
  record,
  sourceId,
} from "./scalars.ts";

/** The name for the element that the op creates. Later ops of the transaction refer to it by "@" and this name. */
export const clientRef = z
  .string()
  .regex(/^[A-Za-z][\w-]{0,79}$/)
  .optional();

/** A slide's index or id. */
const slideRef = z.union([nonNegativeInteger, boundedString(512)]);
export const slideTarget = record({ slide: slideRef });

/** The group that contains the element. */
export const groupRef = sourceId.optional();

export const elementTarget = record({
  slide: slideRef.optional(),
  part: filePath.optional(),
  el: sourceId,
  group: groupRef,
})
  .refine(
    ({ slide, part }) => (slide === undefined) !== (part === undefined),
    "target must identify exactly one slide or master/layout part",
  )
  .refine(({ el }) => el !== "", "element operation target needs el");

const stops = gradientStops.min(1);

/** A fill. Angles are in 60,000ths of a degree. */
export const canonicalFill = z.union([
  color,
  record({
    stops,
    angle: finiteNumber.optional(),
    radial: flag.optional(),
    path: gradientPath.optional(),
    fillTo: sides.optional(),
  }),
]);

export const canonicalStroke = record({
  color,
  widthEmu: nonNegative,
  ...lineStyle.shape,
  gradient: record({ stops, angle: finiteNumber }).optional(),
});

const unitPath = boundedString(100_000);

export const customGeometry = record({ path: unitPath, fillPath: unitPath, strokePath: unitPath })
  .partial()
  .refine((paths) => Object.values(paths).some(Boolean));

export type CanonicalFill = z.infer<typeof canonicalFill>;
export type CanonicalStroke = z.infer<typeof canonicalStroke>;
