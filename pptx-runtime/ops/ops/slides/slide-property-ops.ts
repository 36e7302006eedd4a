/** The ops for the properties of a slide as a whole. */
import { z } from "zod";
import {
  addSlideComment,
  deleteSlideComment,
  ensureLayoutPart,
  resetSlideLayout,
  setSlideAdvanceTime,
  setSlideHidden,
  setSlideLayout,
  setSlideNotes,
  setSlideTransition,
  TRANSITION_KINDS,
} from "../../../file/index.ts";
import { isFiniteNumber, readChoice, readField, readText, withinFormat } from "../../fields.ts";
import { needs, refusal } from "../../guided-error.ts";
import { defineOp } from "../../op.ts";
import { resolveSlide } from "../../targets.ts";
import { setAnimationsOp } from "./set-animations.ts";
import { setBackgroundOp } from "./set-background.ts";

const LAYOUT_OR_RESET = z.string().nullable().default(null);

/** Changes a slide's layout. Without one, the placeholders return to their positions in the present layout. */
const setSlideLayoutOp = defineOp({
  scope: "slide",
  validate: (op, ctx) => ({ ...resolveSlide(ctx, op), layoutPath: readField(op, "layoutPath", LAYOUT_OR_RESET) }),
  apply({ index, slide, layoutPath }, { opened }, op) {
    const applied = layoutPath
      ? setSlideLayout(opened, index, ensureLayoutPart(opened, slide, layoutPath))
      : resetSlideLayout(opened, index);
    if (applied) return { after: layoutPath };
    throw refusal(op, `layout ${layoutPath ? `"${layoutPath}"` : "(reset)"} could not be applied to slide ${index}`);
  },
});

const setHiddenOp = defineOp({
  scope: "slide",
  answersState: true,
  validate: (op, ctx) => ({ ...resolveSlide(ctx, op), hidden: op.hidden === true }),
  apply({ slide, hidden }) {
    setSlideHidden(slide, hidden);
    return { after: hidden };
  },
});

const setTransitionOp = defineOp({
  scope: "slide",
  answersState: true,
  validate(op, ctx) {
    const { slide } = resolveSlide(ctx, op);
    if (typeof op.kind !== "string") throw needs(op, '"kind"');
    return { slide, kind: readChoice(op, "kind", TRANSITION_KINDS) };
  },
  apply({ slide, kind }) {
    setSlideTransition(slide, kind);
    return { after: kind };
  },
});

const setAdvanceTimeOp = defineOp({
  scope: "slide",
  answersState: true,
  validate(op, ctx) {
    const { slide } = resolveSlide(ctx, op);
    const { ms } = op;
    if (ms === null) return { slide, ms };
    if (!isFiniteNumber(ms) || ms < 0) throw needs(op, '"ms": milliseconds or null to clear');
    return { slide, ms: Math.round(withinFormat(op, "ms", ms)) };
  },
  apply({ slide, ms }) {
    setSlideAdvanceTime(slide, ms);
    return { after: ms };
  },
});

const setNotesOp = defineOp({
  scope: "slide",
  answersState: true,
  validate(op, ctx) {
    const { index } = resolveSlide(ctx, op);
    if (typeof op.text !== "string") throw needs(op, '"text"');
    return { index, text: op.text };
  },
  apply({ index, text }, { opened }, op) {
    if (!setSlideNotes(opened, index, text)) throw refusal(op, `notes for slide ${index} could not be written`);
    return { after: text };
  },
});

const addCommentOp = defineOp({
  scope: "slide",
  answersState: true,
  validate: (op, ctx) => ({ ...resolveSlide(ctx, op), text: readText(op, "text"), author: readText(op, "author") }),
  apply({ index, text, author }, { opened }, op) {
    const comment = addSlideComment(opened, index, { author, text });
    if (!comment) throw refusal(op, `the comment could not be added to slide ${index}`);
    return { after: comment };
  },
});

const deleteCommentOp = defineOp({
  scope: "slide",
  validate(op, ctx) {
    const { index } = resolveSlide(ctx, op);
    const { authorId, idx } = op;
    if (!isFiniteNumber(authorId) || !isFiniteNumber(idx)) throw needs(op, '"authorId" and "idx"');
    return { index, authorId, idx };
  },
  apply({ index, authorId, idx }, { opened }, op) {
    if (deleteSlideComment(opened, index, { authorId, idx })) return {};
    throw refusal(op, `no comment (author ${authorId}, #${idx}) on slide ${index}`);
  },
});

export const SLIDE_PROPERTY_OPS = {
  setSlideLayout: setSlideLayoutOp,
  setBackground: setBackgroundOp,
  setHidden: setHiddenOp,
  setTransition: setTransitionOp,
  setAdvanceTime: setAdvanceTimeOp,
  setAnimations: setAnimationsOp,
  setNotes: setNotesOp,
  addComment: addCommentOp,
  deleteComment: deleteCommentOp,
};
