/** The ops on a picture's crop and opacity, on a text frame, and on an element's link. */
import { z } from "zod";
import type { Sides } from "../../../ooxml/drawing/portable.ts";
import { compact, isOneOf, isRecord } from "../../../shared/index.ts";
import {
  editPictureSrcRect,
  setElementLink,
  setElementTextAnchor,
  setElementTextBodyProps,
  setPictureOpacity,
  type TextBodyPatch,
} from "../../file/index.ts";
import { emuRect, FOUR_SIDES, isFiniteNumber, readChoice, readField, TEXT_ANCHORS } from "../fields.ts";
import { elementSent, GuidedError, needs, refusal } from "../guided-error.ts";
import { defineOp, type OpRecord } from "../op.ts";
import { editTarget, resolveElement, resolveElementOrChild } from "../targets.ts";
import { LINK_TARGET } from "./edit-paragraphs.ts";
import { moveOnSlide } from "./placement.ts";

const FRACTION = z.number().min(0).max(1);
const CROP = z.object({ l: FRACTION, t: FRACTION, r: FRACTION, b: FRACTION }).nullable();
/**
 * A link, or null to remove it. A missing value doesn't: an op that has its address in a wrong field must not count as
 * a removal.
 */
const LINK_OR_NONE = LINK_TARGET.nullable();

const TEXT_DIRECTIONS = ["horz", "eaVert", "vert", "vert270", "wordArtVert"] as const;
const AUTOFITS = ["none", "shrink", "resize"] as const;
export const BODY_PATCH = z
  .object({
    vert: z.enum(TEXT_DIRECTIONS),
    autofit: z.enum(AUTOFITS),
    insets: FOUR_SIDES.partial(),
    wrap: z.boolean(),
  })
  .partial();

/** How far the text is shrunk to fit. The workspace adds this after the layout. */
const SHRINKAGE = z.object({ fontScale: FRACTION, lnSpcReduction: FRACTION.optional() });

export const APPEARANCE_OPS = {
  setPictureSrcRect: defineOp({
    scope: "slide",
    buildsOnContent: true,
    validate: (op, ctx) => ({
      target: resolveElementOrChild(ctx, op),
      crop: readCrop(op),
      box: op.box === undefined ? undefined : emuRect(op, "box"),
    }),
    apply({ target, crop, box }, _ctx, op) {
      if (!editTarget(target, (slide, id) => editPictureSrcRect(slide, id, crop)))
        throw refusal(op, `${elementSent(op)} is not a croppable picture`);
      if (box) moveOnSlide(op, target, box);
      return { after: crop };
    },
  }),

  setPictureOpacity: defineOp({
    scope: "slide",
    validate(op, ctx) {
      const target = resolveElementOrChild(ctx, op);
      if (!isFiniteNumber(op.opacity)) throw needs(op, '"opacity": a number 0..1');
      return { target, opacity: op.opacity };
    },
    apply({ target, opacity }, _ctx, op) {
      if (!editTarget(target, (slide, id) => setPictureOpacity(slide, id, opacity)))
        throw refusal(op, `${elementSent(op)} is not a picture`);
      return { after: opacity };
    },
  }),

  setTextAnchor: defineOp({
    scope: "slide",
    validate: (op, ctx) => ({ target: resolveElementOrChild(ctx, op), anchor: readChoice(op, "anchor", TEXT_ANCHORS) }),
    apply({ target, anchor }, _ctx, op) {
      if (!editTarget(target, (slide, id) => setElementTextAnchor(slide, id, anchor)))
        throw refusal(op, `${elementSent(op)} has no text body`);
      return { after: anchor };
    },
  }),

  setTextBodyProps: defineOp({
    scope: "slide",
    validate: (op, ctx) => ({
      target: resolveElementOrChild(ctx, op),
      props: compact({ ...readBodyPatch(op), shrinkage: SHRINKAGE.safeParse(op.shrinkage).data }),
    }),
    apply({ target, props }, _ctx, op) {
      if (!editTarget(target, (slide, id) => setElementTextBodyProps(slide, id, props)))
        throw refusal(op, `${elementSent(op)} has no text body`);
      return { after: props };
    },
  }),

  setLink: defineOp({
    scope: "slide",
    validate: (op, ctx) => ({ ...resolveElement(ctx, op), link: readField(op, "link", LINK_OR_NONE) }),
    apply({ index, el, link }, { opened }, op) {
      if (!setElementLink(opened, index, el.id, link)) throw refusal(op, `${elementSent(op)} does not accept links`);
      return { after: link };
    },
  }),
};

function readCrop(op: OpRecord): Sides | null {
  const crop = CROP.safeParse(op.srcRect).data;
  if (crop === undefined) throw needs(op, '"srcRect": fractions {l, t, r, b}');
  if (crop && (crop.l + crop.r >= 1 || crop.t + crop.b >= 1))
    throw new GuidedError(`op "${op.op}" cannot crop the entire image.`);
  return crop;
}

function readBodyPatch(op: OpRecord): TextBodyPatch {
  const { vert, autofit, insets, wrap }: Record<string, unknown> = isRecord(op.props) ? op.props : {};
  if (!vert && !autofit && !insets && wrap === undefined)
    throw needs(op, '"props" with at least one of vert/autofit/insets/wrap');
  if (vert !== undefined && !isOneOf(vert, TEXT_DIRECTIONS))
    throw refusal(op, `"vert" must be ${TEXT_DIRECTIONS.join("/")}`);
  if (autofit !== undefined && !isOneOf(autofit, AUTOFITS))
    throw refusal(op, `"autofit" must be ${AUTOFITS.join("/")}`);
  return readField(op, "props", BODY_PATCH);
}
