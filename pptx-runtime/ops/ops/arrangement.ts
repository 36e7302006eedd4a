import { deleteElement, groupElements, reorderElement, ungroupElement } from "../../file/index.ts";
import { readChoice } from "../fields.ts";
import { elementSent, needs, refusal } from "../guided-error.ts";
import { defineOp } from "../op.ts";
import { resolveElement, resolveElementRefs, resolveSlide } from "../targets.ts";

const Z_ORDER_MOVES = ["front", "back", "forward", "backward"] as const;

export const ARRANGEMENT_OPS = {
  deleteElement: defineOp({
    scope: "slide",
    validate: (op, ctx) => resolveElement(ctx, op, { allowPart: true }),
    apply({ slide, el }, { opened }, op) {
      if (!deleteElement(opened, slide, el.id)) throw refusal(op, `${elementSent(op)} could not be removed`);
      return { before: { type: el.type } };
    },
  }),

  reorderElement: defineOp({
    scope: "slide",
    validate: (op, ctx) => ({ ...resolveElement(ctx, op), dir: readChoice(op, "dir", Z_ORDER_MOVES) }),
    apply({ slide, el, dir }, _ctx, op) {
      if (!reorderElement(slide, el.id, dir)) throw refusal(op, `${elementSent(op)} is already at that extreme`);
      return { after: dir };
    },
  }),

  groupElements: defineOp({
    scope: "slide",
    validate(op, ctx) {
      const page = resolveSlide(ctx, op);
      if (!Array.isArray(op.els) || op.els.length < 2) throw needs(op, '"els": at least two element ids');
      return { index: page.index, ids: resolveElementRefs(op, page, op.els) };
    },
    apply({ index, ids }, { opened }, op) {
      const grouped = groupElements(opened, index, ids);
      if (!grouped) throw refusal(op, "the elements could not be grouped (check the ids exist and are groupable)");
      return { created: [grouped.groupId] };
    },
  }),

  ungroupElement: defineOp({
    scope: "slide",
    validate: (op, ctx) => resolveElement(ctx, op, { types: ["group"] }),
    apply({ index, el }, { opened }, op) {
      if (!ungroupElement(opened, index, el.id)) throw refusal(op, `group "${el.id}" could not be dissolved`);
      return { before: { group: el.id } };
    },
  }),
};
