/** The timing's build list, which says for each animated shape whether it is built whole or by paragraph. */
import {
  findElements,
  getAttr,
  insertChildAfter,
  insertChildBefore,
  ownChild,
  ownChildren,
  removeChildren,
  rewriteChildren,
  xmlTag,
} from "../../xml/index.ts";
import type { PlacedAnimation } from "./placement.ts";

function bldPXml(spid: number, grpId: number, byParagraph: boolean): string {
  return xmlTag("p:bldP", byParagraph ? { spid, grpId, uiExpand: 1, build: "p" } : { spid, grpId });
}

/** A shape with any paragraph animation has one entry for all of its animations; any other, one for each. */
export function bldPsXml(placed: readonly PlacedAnimation[]): string {
  const animations = placed.map(({ animation }) => animation);
  const byParagraph = new Set(animations.filter(({ paragraph }) => paragraph !== undefined).map(({ spid }) => spid));
  return placed
    .filter(({ animation, grpId }) => grpId === 0 || !byParagraph.has(animation.spid))
    .map(({ animation: { spid }, grpId }) => bldPXml(spid, grpId, byParagraph.has(spid)))
    .join("");
}

/** Entries of other kinds, for charts and diagrams, stay behind the new ones. */
export function rebuildBldLst(timing: string, placed: readonly PlacedAnimation[]): string {
  return rewriteBuildList(timing, (list) => insertChildAfter(removeChildren(list, ["p:bldP"]), [], bldPsXml(placed)));
}

/** Adds the entries that the list lacks for these animations. */
export function appendBldPs(timing: string, placed: readonly PlacedAnimation[]): string {
  const key = (spid: number | string | undefined, build: number | string | undefined) => `${spid}/${build}`;
  const present = new Set(
    findElements(timing, "p:bldP").flatMap(({ start }) =>
      ["grpId", "build"].map((name) => key(getAttr(timing, "spid", start), getAttr(timing, name, start))),
    ),
  );
  let added = "";
  for (const { animation, grpId } of placed) {
    const byParagraph = animation.paragraph !== undefined;
    const needed = key(animation.spid, byParagraph ? "p" : grpId);
    if (!present.has(needed)) added += bldPXml(animation.spid, grpId, byParagraph);
    present.add(needed);
  }
  return added ? rewriteBuildList(timing, (list) => insertChildBefore(list, [], added)) : timing;
}

/** A missing list is made, and an empty one, which the format forbids, is removed. */
function rewriteBuildList(timing: string, rewrite: (list: string) => string): string {
  const rewriteOrDrop = (list: string) => {
    const rewritten = rewrite(list);
    return ownChildren(rewritten).length > 0 ? rewritten : "";
  };
  return ownChild(timing, ["p:bldLst"])
    ? rewriteChildren(timing, ["p:bldLst"], rewriteOrDrop)
    : insertChildBefore(timing, ["p:extLst"], rewriteOrDrop("<p:bldLst/>"));
}
