import {
  parseCustGeom,
  resolveColor,
  resolveFontRef,
  statedAttr,
  type ThemeModel,
} from "../../../../ooxml/drawing/portable.ts";
import type { XmlElement } from "../../../../ooxml/index.ts";
import { compact } from "../../../../shared/index.ts";
import { parseAvLst } from "../drawing/adjust-values.ts";
import { parseReflection, parseScene3D } from "../drawing/effects.ts";
import { parseFill, redirectedFill } from "../drawing/fill.ts";
import { strokeOver } from "../drawing/stroke.ts";
import { shadowAndGlow, styleRefFill, styleRefStroke } from "../drawing/style-refs.ts";
import { parseXfrm } from "../drawing/transform.ts";
import { uid } from "../element-identity.ts";
import {
  isPlaceholderCentered,
  placeholderStyleChain,
  resolvePlaceholderAnchor,
  resolvePlaceholderAutofit,
  resolvePlaceholderBodyAttr,
  resolvePlaceholderFillSpPr,
  resolvePlaceholderInsets,
  resolvePlaceholderTransform,
} from "../placeholders/inheritance.ts";
import { UNTYPED_PLACEHOLDER } from "../placeholders/matching.ts";
import { outerLook } from "../placeholders/outer-look.ts";
import type { SlideParseContext } from "../records/context.ts";
import type { ElementAnchor, ShapeElement } from "../records/elements.ts";
import type { ElementTransform } from "../records/geometry.ts";
import type { LevelStyle } from "../records/inheritance.ts";
import type { FillModel } from "../records/paint.ts";
import type { TextBodyModel } from "../records/text.ts";
import { statedAutofit } from "../text/body-properties.ts";
import { parseTextBody } from "../text/text-body.ts";

/** A `p:sp` with the parts that several functions below need. */
interface ShapeSource {
  readonly sp: XmlElement;
  readonly spPr: XmlElement | undefined;
  readonly placeholder: { readonly type?: string; readonly idx?: string } | undefined;
  readonly isTextBox: boolean;
}

/** Reads a `p:sp`. Missing properties come from its style references, and then from its layout and master. */
export function parseSpShape(sp: XmlElement, anchor: ElementAnchor, ctx: SlideParseContext): ShapeElement {
  const source = shapeSource(sp);
  const { spPr, placeholder, isTextBox } = source;
  const transform = shapeTransform(source, ctx);
  const look = outerLook(spPr, placeholder, ctx);
  const preset = look.preset?.attr("prst");
  const customGeometry = parseCustGeom(look.custom, transform.offset.cx, transform.offset.cy);
  const fill = parseFill(spPr, ctx) ?? redirectedFill(styleRefFill(sp, ctx) ?? placeholderFill(source, ctx), spPr);
  const fillOverlay = parseFill(spPr?.at("a:effectLst", "a:fillOverlay"), ctx);
  // If the shape has style references, these have priority over inherited lines and effects.
  const { line, effects } = sp.child("p:style") ? { line: spPr, effects: spPr } : look;
  const stroke = strokeOver(styleRefStroke(sp, ctx), line, ctx);
  const { shadow, glow } = shadowAndGlow(sp, ctx, effects);
  const text = shapeText(source, ctx);

  const isBareTextBox = isTextBox && preset === "rect" && !isPainted(fill) && !stroke;
  const isText = text !== undefined && !customGeometry && (!preset || isBareTextBox);
  return compact<ShapeElement>({
    id: uid("sp"),
    type: isText ? "text" : "shape",
    anchor,
    transform,
    placeholder: placeholder && (placeholder.type ?? UNTYPED_PLACEHOLDER),
    txBox: isTextBox || undefined,
    name: sp.at("p:nvSpPr", "p:cNvPr")?.attr("name"),
    presetGeometry: isText ? undefined : preset,
    adjust: parseAvLst(look.preset?.child("a:avLst")),
    customGeometry,
    fill,
    useBgFill: sp.flag("useBgFill") || undefined,
    fillOverlay: isPainted(fillOverlay) ? fillOverlay : undefined,
    stroke,
    shadow,
    glow,
    reflection: parseReflection(effects),
    softEdge: statedAttr(effects?.at("a:effectLst", "a:softEdge"), "rad"),
    scene3d: parseScene3D(spPr, ctx),
    text,
  });
}

function shapeSource(sp: XmlElement): ShapeSource {
  const nonVisual = sp.child("p:nvSpPr");
  const ph = nonVisual?.child("p:nvPr")?.child("p:ph");
  return {
    sp,
    spPr: sp.child("p:spPr"),
    placeholder: ph && { type: ph.attr("type"), idx: ph.attr("idx") },
    isTextBox: nonVisual?.child("p:cNvSpPr")?.attr("txBox") === "1",
  };
}

function isPainted(fill: FillModel | undefined): boolean {
  return fill !== undefined && fill.type !== "none";
}

function shapeTransform({ spPr, placeholder }: ShapeSource, ctx: SlideParseContext): ElementTransform {
  const xfrm = spPr?.given("a:xfrm");
  if (xfrm || !placeholder) return parseXfrm(xfrm);
  const { type, idx } = placeholder;
  return resolvePlaceholderTransform(ctx.layoutPlaceholders, ctx.masterPlaceholders, type, idx) ?? parseXfrm(undefined);
}

function placeholderFill({ placeholder }: ShapeSource, ctx: SlideParseContext): FillModel | undefined {
  if (!placeholder) return undefined;
  const { type, idx } = placeholder;
  const inherited = resolvePlaceholderFillSpPr(ctx.layoutPlaceholders, ctx.masterPlaceholders, type, idx);
  if (!inherited) return undefined;
  const mediaRels = inherited.layer === "layout" ? ctx.layoutMediaRels : ctx.masterMediaRels;
  return parseFill(inherited.spPr, { ...ctx, mediaRels: mediaRels ?? ctx.mediaRels });
}

function themeFonts(idx: string | undefined, theme: ThemeModel | undefined): LevelStyle {
  const slot = idx === "major" ? "+mj" : idx === "minor" ? "+mn" : undefined;
  if (!slot) return {};
  const [latinFont, csFont] = [resolveFontRef(`${slot}-lt`, theme), resolveFontRef(`${slot}-cs`, theme)];
  return { latinFont, eaFont: `${slot}-ea`, csFont };
}

function shapeText({ sp, placeholder }: ShapeSource, ctx: SlideParseContext): TextBodyModel | undefined {
  const txBody = sp.given("p:txBody");
  if (!txBody) return undefined;
  // The font reference has priority over inherited fonts. A placeholder keeps the font for its type.
  const fontRef = sp.at("p:style", "a:fontRef");
  const color = resolveColor(fontRef, ctx);
  if (!placeholder) {
    const all = compact({ color, ...themeFonts(fontRef?.attr("idx"), ctx.theme) });
    return parseTextBody(txBody, ctx, [{ levels: [], all }, ctx.defaultTextStyle]);
  }

  const { layoutPlaceholders: layout, masterPlaceholders: master } = ctx;
  const { type, idx } = placeholder;
  const colorLayer = color ? { levels: [], all: { color } } : undefined;
  const layers = [colorLayer, ...placeholderStyleChain(layout, master, ctx.masterTextStyles, type, idx)];
  const body = parseTextBody(txBody, ctx, layers, {
    insets: resolvePlaceholderInsets(layout, master, type, idx),
    attr: (name) => resolvePlaceholderBodyAttr(layout, master, name, type, idx),
  });
  const anchor = body.anchor ?? resolvePlaceholderAnchor(layout, master, type, idx);
  if (anchor) body.anchor = anchor;
  const bodyPr = txBody.child("a:bodyPr");
  if (bodyPr?.flag("anchorCtr") ?? isPlaceholderCentered(layout, master, type, idx)) body.isCentered = true;
  const ownAutofit = statedAutofit(bodyPr);
  const autofit = ownAutofit ?? resolvePlaceholderAutofit(layout, master, type, idx);
  if (!ownAutofit && autofit === "shrink") body.shrinksOnceEdited = true;
  return body;
}
