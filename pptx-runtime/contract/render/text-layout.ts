import { z } from "zod";
import { sides } from "../records/geometry.ts";
import {
  bodyText,
  color,
  flag,
  label,
  list,
  nonNegativeInteger,
  finiteNumber as number,
  record,
  shortText,
  url,
} from "../records/scalars.ts";
import { outlineLevel, textAlign, textAnchor, textAutofit } from "../records/text.ts";
import { edge, glow, gradient, pictureAddress, plainShadow } from "./styles.ts";

const glyphRun = record({
  text: bodyText,
  x: number,
  baselineY: number,
  fontFamily: label,
  fontSizePx: number,
  color,
  bold: flag,
  italic: flag,
  underline: flag,
  widthPx: number,
  ...record({
    srcFontFamily: label,
    strike: flag,
    highlight: color,
    baselinePct: number,
    ink: record({ x0: number, y0: number, x1: number, y1: number }),
    inkEpsilonPx: number,
    logicalOrder: z.int(),
    letterSpacingPx: number,
    kerningOff: flag,
    outline: edge,
    shadow: plainShadow,
    gradient,
    glow,
    reflection: flag,
    justifyExtraPx: number,
    baselineShiftPx: number,
    rotate90: flag,
    rotate270: flag,
    isBullet: flag,
    dataUrl: pictureAddress,
    rtl: flag,
    srcRunIdx: nonNegativeInteger,
    link: url,
    ascentPx: number,
  }).partial().shape,
});

const textLine = record({
  runs: list(glyphRun),
  top: number,
  height: number,
  ...record({
    advance: number,
    paraStart: flag,
    trailingSpace: flag,
    softBreakAfter: nonNegativeInteger,
    align: textAlign,
    level: outlineLevel,
    marLPx: number,
    indentPx: number,
    leadAbove: number,
    inkBottomOffset: number,
  }).partial().shape,
});

export const textLayout = record({
  lines: list(textLine),
  insets: sides,
  anchor: textAnchor,
  fontScale: number,
  lnSpcReduction: number.optional(),
  contentHeight: number,
  inkBottom: number.optional(),
  wrap: flag,
  autofit: textAutofit.optional(),
  vert: z.enum(["eaVert", "vert", "vert270", "wordArtVert"]).optional(),
  extrusion: record({ color, dx: number, dy: number }).optional(),
  warp: record({ preset: shortText, adjust: number.optional() }).optional(),
});
