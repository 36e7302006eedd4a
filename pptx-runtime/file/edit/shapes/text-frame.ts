/** Edits how a shape's text is placed in its box: the properties of its `a:bodyPr`. */

import { SIDE_NAMES, type Sides } from "../../../../ooxml/drawing/portable.ts";
import { insertChildAfter, prependAttr, removeAttr, removeChildren, xmlTag } from "../../../../ooxml/index.ts";
import { foldElement } from "../../document/index.ts";
import {
  DEFAULT_BODY_INSETS,
  type SlideModel,
  shapeById,
  type TextAnchor,
  type TextAutofit,
  type TextBodyModel,
  type VerticalText,
} from "../../model/index.ts";
import { fromFraction } from "../../patch/index.ts";
import { rewriteFirst } from "../rewrite.ts";

/** The changes to a text body. Absent fields stay as they are. */
export interface TextBodyPatch {
  readonly vert?: "horz" | VerticalText;
  readonly wrap?: boolean;
  /** The insets in EMU. */
  readonly insets?: Partial<Sides>;
  readonly autofit?: TextAutofit;
  /** The scale of text that shrinks to fit, which other programs only calculate when it is edited there. */
  readonly shrinkage?: Shrinkage;
}

/** The scales of shrunk text, as fractions. */
export interface Shrinkage {
  readonly fontScale: number;
  readonly lnSpcReduction?: number;
}

const AUTOFIT_TAGS: Readonly<Record<TextAutofit, string>> = {
  none: "a:noAutofit",
  shrink: "a:normAutofit",
  resize: "a:spAutoFit",
};

/** Sets the vertical anchor in the `a:bodyPr` of a shape or the `a:tcPr` of a cell. */
export function withTextAnchor(properties: string, anchor: TextAnchor): string {
  return prependAttr(properties, "anchor", anchor === "middle" ? "ctr" : anchor === "bottom" ? "b" : "t");
}

export function setElementTextAnchor(slide: SlideModel, elementId: string, anchor: TextAnchor): boolean {
  const text = rewriteBodyPr(slide, elementId, (bodyPr) => withTextAnchor(bodyPr, anchor));
  if (text) text.anchor = anchor;
  return text !== undefined;
}

export function setElementTextBodyProps(slide: SlideModel, elementId: string, patch: TextBodyPatch): boolean {
  const inherits = shapeById(slide, elementId)?.placeholder !== undefined;
  const text = rewriteBodyPr(slide, elementId, (bodyPr) => patchBodyPr(bodyPr, patch, inherits));
  if (text) patchBodyModel(text, patch);
  return text !== undefined;
}

/**
 * Changes the `a:bodyPr` of a shape. Returns the text model, which the caller has to update, or undefined if there is
 * no text body.
 */
function rewriteBodyPr(slide: SlideModel, id: string, rewrite: (bodyPr: string) => string): TextBodyModel | undefined {
  const shape = shapeById(slide, id);
  if (!shape?.text) return undefined;
  return foldElement(slide, shape, (xml) => rewriteFirst(xml, "a:bodyPr", rewrite)) ? shape.text : undefined;
}

function givenInsets(insets: Partial<Sides> = {}): [side: keyof Sides, emu: number][] {
  return SIDE_NAMES.flatMap<[keyof Sides, number]>((side) => {
    const value = insets[side];
    return value === undefined ? [] : [[side, Math.max(0, Math.round(value))]];
  });
}

function patchBodyPr(bodyPr: string, patch: TextBodyPatch, inherits: boolean): string {
  const { vert, wrap, insets, autofit, shrinkage } = patch;
  let xml = bodyPr;
  // A placeholder needs "horz" explicitly if its layout has vertical text.
  if (vert) xml = vert === "horz" && !inherits ? removeAttr(xml, "vert") : prependAttr(xml, "vert", vert);
  if (wrap !== undefined) xml = prependAttr(xml, "wrap", wrap ? "square" : "none");
  for (const [side, emu] of givenInsets(insets)) xml = prependAttr(xml, `${side}Ins`, emu);
  if (!autofit) return xml;
  const unfitted = removeChildren(xml, Object.values(AUTOFIT_TAGS));
  const { fontScale, lnSpcReduction } = shrinkage ?? {};
  const shares = {
    fontScale: fontScale && fromFraction(fontScale),
    lnSpcReduction: lnSpcReduction && fromFraction(lnSpcReduction),
  };
  return insertChildAfter(unfitted, ["a:prstTxWarp"], xmlTag(AUTOFIT_TAGS[autofit], shares));
}

function patchBodyModel(text: TextBodyModel, { vert, wrap, insets, autofit, shrinkage }: TextBodyPatch): void {
  if (vert === "horz") delete text.vert;
  else if (vert) text.vert = vert;
  if (wrap !== undefined) text.wrap = wrap;
  if (insets) text.insets = { ...DEFAULT_BODY_INSETS, ...text.insets, ...Object.fromEntries(givenInsets(insets)) };
  if (autofit) {
    text.autofit = autofit;
    delete text.shrinksOnceEdited;
    delete text.fontScale;
    delete text.lnSpcReduction;
    Object.assign(text, shrinkage);
  }
}
