/**
 * Puts a new list of animations into an existing `p:timing`. The functions return its new text, or undefined if that
 * isn't possible.
 */
import {
  appendChild,
  type ElementSpan,
  findChild,
  findElement,
  findElements,
  getAttr,
  innerXml,
  insertChildBefore,
  replaceInner,
  replaceSpan,
  sliceSpan,
  xmlTag,
} from "../../../../ooxml/index.ts";
import { animEq, type SlideAnimation, sameEffect } from "./animation.ts";
import { appendBldPs, rebuildBldLst } from "./build-list.ts";
import { type PlacedAnimation, placeAnimations } from "./placement.ts";
import { readEffects, type TimedEffect } from "./read-timing.ts";
import { clickGroupsXml, effectParXml, mainSequenceXml, nodeIdsAfter } from "./sequence-xml.ts";
import { findTimeNode, wholeAttrValues, wholeNumber } from "./timing-scan.ts";

/**
 * Patches the timing for click groups added at the end, or for one changed effect on which no other's start depends.
 * The rest stays.
 */
export function patchTimingIncrementally(timing: string, animations: readonly SlideAnimation[]): string | undefined {
  const effects = readEffects(timing);
  if (effects.length === 0) return undefined;
  const changed = effects.flatMap(({ animation }, index) => (animEq(animation, animations[index]) ? [] : [index]));
  const [index] = changed;
  const sameLength = animations.length === effects.length;
  if (index === undefined) return sameLength ? timing : appendEffects(timing, effects, animations);
  return sameLength && changed.length === 1 ? replaceEffect(timing, effects, animations, index) : undefined;
}

function appendEffects(
  timing: string,
  effects: readonly TimedEffect[],
  animations: readonly SlideAnimation[],
): string | undefined {
  const added = withKeptNodes(timing, effects, placeAnimations(animations)).slice(effects.length);
  const list = childList(timing, "mainSeq");
  if (!list || added[0]?.animation.trigger !== "onClick") return undefined;
  const isBuiltBothWays = ({ spid, paragraph }: SlideAnimation) =>
    animations.some((other) => other.spid === spid && (other.paragraph === undefined) !== (paragraph === undefined));
  if (added.some(({ animation }) => isBuiltBothWays(animation))) return undefined;
  return appendBldPs(appendChild(timing, list, clickGroupsXml(added, nodeIdsAfter(timing))), added);
}

function replaceEffect(
  timing: string,
  effects: readonly TimedEffect[],
  animations: readonly SlideAnimation[],
  index: number,
): string | undefined {
  const old = effects[index];
  const placed = placeAnimations(animations)[index];
  if (old?.parStart === undefined || !placed) return undefined;
  const keepsPlace = (["trigger", "spid", "paragraph"] as const).every(
    (field) => old.animation[field] === placed.animation[field],
  );
  const endsGroup = (animations[index + 1]?.trigger ?? "onClick") === "onClick";
  const par = findElement(timing, "p:par", old.parStart);
  if (!keepsPlace || !endsGroup || !par) return undefined;

  const firstOfStep = effects.findIndex(({ stepStart }) => stepStart === old.stepStart);
  const startMs = placeAnimations(animations.slice(firstOfStep, index + 1)).at(-1)?.startMs ?? 0;
  const [grpId = placed.grpId] = wholeAttrValues(sliceSpan(timing, par), "grpId");
  const [replacement] = withKeptNodes(timing, [old], [{ ...placed, startMs, grpId }]);
  return replacement && replaceSpan(timing, par, effectParXml(replacement, nodeIdsAfter(timing)));
}

/**
 * Rebuilds the click groups of the main sequence, and keeps everything else, such as interactive sequences. Empty if
 * nothing remains.
 */
export function rebuildMainSequence(timing: string, animations: readonly SlideAnimation[]): string | undefined {
  if (animations.length === 0) return removeMainSequence(timing);
  const placed = withKeptNodes(timing, readEffects(timing), placeAnimations(animations));
  const nextId = nodeIdsAfter(timing);
  const sequence = findTimeNode(timing, "mainSeq");
  const rebuilt = sequence
    ? rewriteChildNodes(timing, sequence, () => clickGroupsXml(placed, nextId))
    : rewriteChildNodes(timing, findTimeNode(timing, "tmRoot"), (others) => others + mainSequenceXml(placed, nextId));
  return rebuilt && rebuildBldLst(rebuilt, placed);
}

function removeMainSequence(timing: string): string | undefined {
  const node = findTimeNode(timing, "mainSeq");
  if (!node) return rebuildBldLst(timing, []);
  const sequence = findElements(timing, "p:seq").find(({ start, end }) => start < node.start && node.end < end);
  if (!sequence) return undefined;
  const rest = rebuildBldLst(replaceSpan(timing, sequence, ""), []);
  const others = childList(rest, "tmRoot");
  return others && innerXml(rest, others).trim() ? rest : "";
}

function childList(timing: string, nodeType: "tmRoot" | "mainSeq"): ElementSpan | undefined {
  const node = findTimeNode(timing, nodeType);
  return node && findChild(timing, node, "p:childTnLst");
}

export function rewriteChildNodes(
  timing: string,
  node: ElementSpan | undefined,
  rewrite: (children: string) => string,
): string | undefined {
  if (!node) return undefined;
  const list = findChild(timing, node, "p:childTnLst");
  if (list) return replaceInner(timing, list, rewrite(innerXml(timing, list)));
  const newList = xmlTag("p:childTnLst", {}, rewrite(""));
  return replaceSpan(timing, node, insertChildBefore(sliceSpan(timing, node), ["p:subTnLst"], newList));
}

/**
 * Returns the node of the old effect that each item continues, if there is one. Each node is used only once. Records
 * describe the effects of other programs only roughly: a clip's "play" is read as a fade, and a fly-in from the left as
 * one from below. Therefore, an effect that is only moved or started differently keeps its node.
 */
function withKeptNodes(
  timing: string,
  effects: readonly TimedEffect[],
  placed: readonly PlacedAnimation[],
): PlacedAnimation[] {
  const unclaimed = [...effects];
  const claim = ({ animation }: PlacedAnimation, matches: typeof sameEffect) => {
    const index = unclaimed.findIndex((effect) => matches(effect.animation, animation));
    return index < 0 ? undefined : unclaimed.splice(index, 1)[0];
  };
  const unchanged = placed.map((item) => claim(item, animEq));
  const continued = placed.map((item, index) => {
    const effect = unchanged[index] ?? claim(item, sameEffect);
    if (!effect) return item;
    const keptNode = sliceSpan(timing, effect.node);
    return { ...item, keptNode, grpId: wholeNumber(getAttr(keptNode, "grpId")) ?? item.grpId };
  });
  return withFreeGroupIds(continued);
}

/**
 * Changes the `grpId` of new effects if it belongs to a kept node of the same shape, which needs it for its build
 * entry.
 */
function withFreeGroupIds(placed: readonly PlacedAnimation[]): PlacedAnimation[] {
  const taken = new Set(
    placed.flatMap(({ animation, grpId, keptNode }) => (keptNode ? `${animation.spid}/${grpId}` : [])),
  );
  return placed.map((item) => {
    if (item.keptNode) return item;
    let { grpId } = item;
    while (taken.has(`${item.animation.spid}/${grpId}`)) grpId++;
    taken.add(`${item.animation.spid}/${grpId}`);
    return { ...item, grpId };
  });
}
