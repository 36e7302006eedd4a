/**
 * A record says little about an effect from elsewhere: a clip's "play" reads as a fade, a fly from the left as one from
 * below. So an effect that a new list only moves or starts otherwise keeps the node that it has.
 */
import { getAttr, sliceSpan } from "../../../../ooxml/index.ts";
import { animEq, sameEffect } from "./animation.ts";
import type { PlacedAnimation } from "./placement.ts";
import type { TimedEffect } from "./read-timing.ts";
import { wholeNumber } from "./timing-scan.ts";

/** Gives each item the node of the old effect that it continues, if any. No node goes to two items. */
export function withKeptNodes(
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

/** A kept node holds on to its `grpId`, and with it to its build entry, so the new effects of its shape make way. */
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
