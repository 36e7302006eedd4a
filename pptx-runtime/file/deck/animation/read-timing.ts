/** Reads the main sequence of a slide's timing as a list of animations. Interactive sequences are not read. */

import { attrOfFirst, findElement, getAttr, nextTag, ownChildXml, sliceSpan } from "../../../../ooxml/index.ts";
import { compact, maxOf } from "../../../../shared/index.ts";
import type { SlideModel } from "../../model/index.ts";
import {
  type AnimationTrigger,
  DEFAULT_MOTION_PATH,
  effectFromPreset,
  mediaCallFromPreset,
  NODE_TYPE,
  type SlideAnimation,
} from "./animation.ts";
import { GROUP_START, playingTime, triggerPoint } from "./placement.ts";
import { type EffectNode, findEffectNodes, wholeAttrValues, wholeNumber } from "./timing-scan.ts";

export interface TimedEffect extends EffectNode {
  readonly animation: SlideAnimation;
}

export function getSlideAnimations({ bodySuffix }: SlideModel): SlideAnimation[] {
  const timing = findElement(bodySuffix, "p:timing");
  return timing ? readEffects(sliceSpan(bodySuffix, timing)).map(({ animation }) => animation) : [];
}

/** Reads all effects. Those for anything but a shape are left out, such as ink or a sound. */
export function readEffects(timing: string): TimedEffect[] {
  const effects: TimedEffect[] = [];
  let previous = GROUP_START;
  for (const found of findEffectNodes(timing)) {
    const node = sliceSpan(timing, found.node);
    const effect = readEffect(node);
    if (!effect) continue;
    // A step begins when the previous one has ended, so the start of its effects doesn't include that time.
    if (found.stepStart !== effects.at(-1)?.stepStart) previous = GROUP_START;
    const start = wholeNumber(attrOfFirst(ownChildXml(node, ["p:stCondLst"]) ?? "", "p:cond", "delay")) ?? 0;
    const delayMs = Math.max(0, start - triggerPoint(effect.trigger, previous));
    previous = { start, end: start + playingTime(effect.durationMs) };
    effects.push({ ...found, animation: { ...effect, delayMs } });
  }
  return effects;
}

function readEffect(node: string): Omit<SlideAnimation, "delayMs"> | undefined {
  const spid = wholeNumber(attrOfFirst(node, "p:spTgt", "spid"));
  if (spid === undefined) return undefined;
  const number = (name: string) => wholeNumber(getAttr(node, name)) ?? 0;
  const presetClass = getAttr(node, "presetClass") ?? "";
  const effect = effectFromPreset(presetClass, number("presetID"), number("presetSubtype"));
  return compact({
    spid,
    effect,
    trigger: triggerOf(getAttr(node, "nodeType")),
    durationMs: effect === "appear" || effect === "disappear" ? 0 : durationOf(node),
    motionPath: effect === "motionPath" ? motionPathOf(node) : undefined,
    // The format has no `p:pgRg`, but some files use it for the range.
    paragraph: wholeNumber(attrOfFirst(node, "p:pRg", "st") ?? attrOfFirst(node, "p:pgRg", "st")),
    media: mediaCallFromPreset(presetClass, number("presetID")),
  });
}

function triggerOf(nodeType: string | undefined): AnimationTrigger {
  if (nodeType === NODE_TYPE.withPrev) return "withPrev";
  return nodeType === NODE_TYPE.afterPrev ? "afterPrev" : "onClick";
}

/** The duration of the longest behaviour, which is doubled if it also plays backwards. */
function durationOf(node: string): number {
  const behaviours = node.slice(nextTag(node, 0)?.end);
  const longest = maxOf(wholeAttrValues(behaviours, "dur"), 0);
  return wholeAttrValues(behaviours, "autoRev").includes(1) ? longest * 2 : longest;
}

function motionPathOf(node: string): string {
  return (attrOfFirst(node, "p:animMotion", "path") ?? DEFAULT_MOTION_PATH).trim().replace(/E$/, "").trimEnd();
}
