/**
 * Builds new nodes of the timing tree: root, main sequence, click group, step and effect, each within the previous one.
 */

import { insertChildAfter, removeChildren, setAttr, type XmlAttributes, xmlTag } from "../../../../ooxml/index.ts";
import { maxOf } from "../../../../shared/index.ts";
import { NODE_TYPE, PRESET } from "./animation.ts";
import { effectBehaviorsXml, type NextNodeId, startConditionXml } from "./behaviors.ts";
import { bldPsXml } from "./build-list.ts";
import { type ClickGroup, clickGroups, type PlacedAnimation } from "./placement.ts";
import { wholeAttrValues } from "./timing-scan.ts";

/** Returns ids that follow the highest one in the timing. */
export function nodeIdsAfter(timing: string): NextNodeId {
  let last = maxOf(wholeAttrValues(timing, "id"), 0);
  return () => ++last;
}

export function buildTimingXml(placed: readonly PlacedAnimation[]): string {
  if (placed.length === 0) return "";
  const nextId = nodeIdsAfter("");
  const root = { id: nextId(), dur: "indefinite", restart: "never", nodeType: "tmRoot" };
  const nodes = xmlTag("p:tnLst", {}, parXml(root, "", mainSequenceXml(placed, nextId)));
  return xmlTag("p:timing", {}, nodes + xmlTag("p:bldLst", {}, bldPsXml(placed)));
}

export function mainSequenceXml(placed: readonly PlacedAnimation[], nextId: NextNodeId): string {
  const attributes = { id: nextId(), dur: "indefinite", nodeType: "mainSeq" };
  const node = xmlTag("p:cTn", attributes, xmlTag("p:childTnLst", {}, clickGroupsXml(placed, nextId)));
  const on = (list: string, evt: string) =>
    xmlTag(list, {}, xmlTag("p:cond", { evt, delay: 0 }, "<p:tgtEl><p:sldTgt/></p:tgtEl>"));
  const conditions = on("p:prevCondLst", "onPrev") + on("p:nextCondLst", "onNext");
  return xmlTag("p:seq", { concurrent: 1, nextAc: "seek" }, node + conditions);
}

export function clickGroupsXml(placed: readonly PlacedAnimation[], nextId: NextNodeId): string {
  return clickGroups(placed)
    .map((group) => groupParXml(group, nextId))
    .join("");
}

/** The XML of a click group. All its effects share one step, and have their own offsets. */
function groupParXml({ auto, items }: ClickGroup, nextId: NextNodeId): string {
  const group = { id: nextId(), fill: "hold" };
  const step = { id: nextId(), fill: "hold" };
  const effects = items.map((item) => effectParXml(item, nextId)).join("");
  return parXml(group, startConditionXml(auto ? 0 : "indefinite"), parXml(step, startConditionXml(0), effects));
}

export function effectParXml({ animation, startMs, grpId, keptNode }: PlacedAnimation, nextId: NextNodeId): string {
  const nodeType = NODE_TYPE[animation.trigger];
  if (keptNode) {
    const unstarted = removeChildren(setAttr(keptNode, "nodeType", nodeType), ["p:stCondLst"]);
    return xmlTag("p:par", {}, insertChildAfter(unstarted, [], startConditionXml(startMs)));
  }
  const [presetClass, presetID, presetSubtype] = PRESET[animation.effect];
  const attributes = { id: nextId(), presetID, presetClass, presetSubtype, fill: "hold", grpId, nodeType };
  return parXml(attributes, startConditionXml(startMs), effectBehaviorsXml(animation, nextId));
}

function parXml(attributes: XmlAttributes, conditions: string, children: string): string {
  return xmlTag("p:par", {}, xmlTag("p:cTn", attributes, conditions + xmlTag("p:childTnLst", {}, children)));
}
