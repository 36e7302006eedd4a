import {
  type ColorContext,
  fractionAttr,
  fractionSides,
  resolveColor,
  SIDE_NAMES,
} from "../../../../ooxml/drawing/portable.ts";
import type { XmlElement } from "../../../../ooxml/index.ts";
import { ANGLE_UNITS_PER_DEGREE, compact } from "../../../../shared/index.ts";
import type { SlideParseContext } from "../records/context.ts";
import type {
  FillModel,
  GradientFill,
  GradientPath,
  ImageFill,
  ImageTile,
  PatternFill,
  SolidFill,
} from "../records/paint.ts";
import { blipEmbedId, parseBlipAlpha, parseClrChange, parseDuotone, parseLum } from "./blip.ts";
import { partOfGroupFill } from "./group-fill.ts";
import { parseXfrm } from "./transform.ts";

const TOP_TO_BOTTOM = 90 * ANGLE_UNITS_PER_DEGREE;
const GRADIENT_PATHS: readonly GradientPath[] = ["circle", "rect", "shape"];

export function solid(color: string): SolidFill {
  return { type: "solid", color };
}

/**
 * Reads the fill of an element's properties. Undefined if there is no usable one, so that the caller can use a default.
 */
export function parseFill(container: XmlElement | undefined, ctx: SlideParseContext): FillModel | undefined {
  if (!container?.children.length) return undefined;
  if (container.child("a:noFill")) return { type: "none" };
  if (container.child("a:grpFill")) {
    const xfrm = container.child("a:xfrm");
    return ctx.groupFill && partOfGroupFill(ctx.groupFill, xfrm && parseXfrm(xfrm).offset);
  }
  const color = resolveColor(container.child("a:solidFill"), ctx);
  if (color) return solid(color);
  const gradient = container.given("a:gradFill");
  if (gradient) return parseGradFill(gradient, ctx);
  return parseImageFill(container.child("a:blipFill"), ctx) ?? parsePatternFill(container.given("a:pattFill"), ctx);
}

/** Reads a gradient. Stops without a valid colour are ignored. Without any, there is no gradient. */
function parseGradFill(gradFill: XmlElement, ctx: ColorContext): GradientFill | undefined {
  const stops = (gradFill.child("a:gsLst")?.all("a:gs") ?? []).flatMap((stop) => {
    const color = resolveColor(stop, ctx);
    return color ? [{ pos: fractionAttr(stop, "pos") ?? 0, color }] : [];
  });
  return stops.length > 0 ? { type: "gradient", stops, ...gradientDirection(gradFill) } : undefined;
}

/**
 * The fill that `container` gets from a style. If it has a gradient without colours, that changes the direction of the
 * style's gradient.
 */
export function redirectedFill(lent: FillModel | undefined, container: XmlElement | undefined): FillModel | undefined {
  const own = container?.child("a:gradFill");
  if (lent?.type !== "gradient" || !(own?.child("a:lin") ?? own?.child("a:path"))) return lent;
  return { type: "gradient", stops: lent.stops, ...gradientDirection(own) };
}

function gradientDirection(gradFill: XmlElement): Omit<GradientFill, "type" | "stops"> {
  const linear = gradFill.child("a:lin");
  const path = gradFill.child("a:path");
  const focus = path?.given("a:fillToRect");
  const defaultAngle = path ? undefined : TOP_TO_BOTTOM;
  return compact<Omit<GradientFill, "type" | "stops">>({
    angle: linear ? (linear.int("ang") ?? 0) : defaultAngle,
    path: GRADIENT_PATHS.find((kind) => kind === path?.attr("path")),
    fillTo: focus && fractionSides(focus),
    staysLevel: gradFill.flag("rotWithShape") === false || undefined,
  });
}

function parseImageFill(blipFill: XmlElement | undefined, ctx: SlideParseContext): ImageFill | undefined {
  const blip = blipFill?.child("a:blip");
  const id = blipEmbedId(blip);
  const mediaRef = id && ctx.mediaRels?.get(id);
  if (!blipFill || !mediaRef) return undefined;
  const tile = blipFill.child("a:tile");
  const statedSides = (rect: XmlElement | undefined) =>
    rect && SIDE_NAMES.some((side) => rect.attr(side) !== undefined) ? fractionSides(rect) : undefined;
  return compact<ImageFill>({
    type: "image",
    mediaRef,
    mode: tile ? "tile" : "stretch",
    alpha: parseBlipAlpha(blip),
    srcRect: tile ? undefined : statedSides(blipFill.child("a:srcRect")),
    fillRect: statedSides(blipFill.at("a:stretch", "a:fillRect")),
    duotone: parseDuotone(blip, ctx),
    clrChange: parseClrChange(blip, ctx),
    lum: parseLum(blip),
    tile: tile && parseTile(tile),
    staysLevel: blipFill.flag("rotWithShape") === false || undefined,
  });
}

function parseTile(tile: XmlElement): ImageTile {
  return {
    tx: tile.int("tx") ?? 0,
    ty: tile.int("ty") ?? 0,
    sx: fractionAttr(tile, "sx") ?? 1,
    sy: fractionAttr(tile, "sy") ?? 1,
    algn: tile.attr("algn") ?? "tl",
  };
}

function parsePatternFill(pattFill: XmlElement | undefined, ctx: ColorContext): PatternFill | undefined {
  if (!pattFill) return undefined;
  return {
    type: "pattern",
    fg: resolveColor(pattFill.child("a:fgClr"), ctx) ?? "#000000",
    bg: resolveColor(pattFill.child("a:bgClr"), ctx) ?? "#FFFFFF",
    preset: pattFill.attr("prst") ?? "pct50",
  };
}
