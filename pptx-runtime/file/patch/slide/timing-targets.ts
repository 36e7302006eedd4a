/**
 * Removes shapes from a slide's animations. Some programs regard a file as damaged if the animations refer to a missing
 * shape.
 */
import { ownChild, ownChildren, replaceElements, rewriteChildren } from "../../../../ooxml/index.ts";

const TIME_NODES = [
  "p:par",
  "p:seq",
  "p:excl",
  "p:audio",
  "p:video",
  "p:cmd",
  "p:set",
  "p:anim",
  "p:animClr",
  "p:animEffect",
  "p:animMotion",
  "p:animRot",
  "p:animScale",
];
const BUILDS = ["p:bldP", "p:bldDgm", "p:bldOleChart", "p:bldGraphic"];
const TARGET_ID = /\sspid\s*=\s*["']([^"']*)/g;

/** The `p:cNvPr` ids to which the XML of animations refers. */
export function timedShapeIds(xml: string): string[] {
  return Array.from(xml.matchAll(TARGET_ID), ([, id = ""]) => id);
}

/**
 * Removes the effects on these shapes and those that start with them, and elements that are empty afterwards.
 * Everything else is kept.
 */
export function removeShapeTimingXml(xml: string, shapeIds: ReadonlySet<string>): string {
  const namesShape = (markup: string) => timedShapeIds(markup).some((id) => shapeIds.has(id));

  /** Empty if the whole node has to be removed. */
  function pruneNode(node: string): string {
    if (!namesShape(node)) return node;
    const pruned = rewriteChildren(node, ["p:cTn"], (common) => {
      const rest = rewriteChildren(common, ["p:subTnLst", "p:childTnLst"], pruneNodes);
      return keeps(rest, common, "p:childTnLst") ? rest : "";
    });
    return keeps(pruned, node, "p:cTn") && !namesShape(pruned) ? pruned : "";
  }
  const pruneNodes = (list: string) => unlessChildless(rewriteChildren(list, TIME_NODES, pruneNode));
  const pruneBuilds = (list: string) =>
    unlessChildless(rewriteChildren(list, BUILDS, (build) => (namesShape(build) ? "" : build)));

  return replaceElements(xml, "p:timing", (timing) => {
    if (!namesShape(timing)) return timing;
    const rest = rewriteChildren(rewriteChildren(timing, ["p:tnLst"], pruneNodes), ["p:bldLst"], pruneBuilds);
    return ownChild(rest, ["p:tnLst"]) ? rest : "";
  });
}

/** Whether a child still exists, if the original had it. */
function keeps(pruned: string, original: string, child: string): boolean {
  return ownChild(pruned, [child]) !== undefined || ownChild(original, [child]) === undefined;
}

function unlessChildless(list: string): string {
  return ownChildren(list).length > 0 ? list : "";
}
