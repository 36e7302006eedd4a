/** Replaces the whole list of a slide's animations. */
import { z } from "zod";
import { compact, isRecord } from "../../../../shared/index.ts";
import {
  ANIMATION_EFFECTS,
  ANIMATION_TRIGGERS,
  elementSpid,
  type SlideAnimation,
  setSlideAnimations,
} from "../../../file/index.ts";
import { isNonEmptyText, nullAsAbsent, readField } from "../../fields.ts";
import { GuidedError, needs, refusal } from "../../guided-error.ts";
import { defineOp, type OpRecord } from "../../op.ts";
import { FILE_NUMBER } from "../../ranges.ts";
import { findElementByRef, resolveSlide, type SlideTarget } from "../../targets.ts";

const MILLISECONDS = FILE_NUMBER.transform((time) => Math.max(0, Math.round(time)));

const ITEM = z.object({
  sourceId: z.string(),
  effect: z.enum(ANIMATION_EFFECTS),
  trigger: z.enum(ANIMATION_TRIGGERS),
  durationMs: MILLISECONDS,
  delayMs: MILLISECONDS,
  motionPath: nullAsAbsent(z.string()),
  paragraph: nullAsAbsent(z.int32().nonnegative()),
});

type AnimationItem = z.output<typeof ITEM>;

export const setAnimationsOp = defineOp({
  scope: "slide",
  buildsOnContent: true,
  validate(op, ctx) {
    const target = resolveSlide(ctx, op);
    return { slide: target.slide, animations: readItems(op).map((item) => animationOf(item, target)) };
  },
  apply({ slide, animations }) {
    setSlideAnimations(slide, animations);
    return { after: { count: animations.length } };
  },
});

function readItems(op: OpRecord): AnimationItem[] {
  if (!Array.isArray(op.items)) throw needs(op, '"items"');
  for (const [position, item] of op.items.entries()) {
    if (!isRecord(item))
      throw refusal(op, `items[${position}] must be an object {sourceId, effect, trigger, durationMs, delayMs}`);
    if (!isNonEmptyText(item.sourceId))
      throw refusal(op, `items[${position}] needs "sourceId" (a string element id on the target slide)`);
  }
  return readField(op, "items", z.array(ITEM));
}

function animationOf({ sourceId, ...item }: AnimationItem, { slide, index }: SlideTarget): SlideAnimation {
  const element = findElementByRef(slide, sourceId);
  const spid = element && elementSpid(element);
  if (typeof spid === "number") return compact({ ...item, spid });
  throw new GuidedError(
    `op "setAnimations": sourceId "${sourceId}" did not resolve to an element on slide ${index} — ` +
      "use ids from get_deck_outline/read_slide; note the op REPLACES the slide's full animation list",
  );
}
