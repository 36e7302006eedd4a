/** The timing's build list, which says for each animated shape whether it is built whole or by paragraph. */
import {
  findElements,
  getAttr,
  insertChildAfter,
  insertChildBefore,
  ownChild,
  ownChildren,
  rewriteChildren,
  sliceSpan,
  xmlTag,
} from "../../../../ooxml/index.ts";
import type { PlacedAnimation } from "./placement.ts";

const BY_PARAGRAPH = "p";

/** An entry is known by its shape and its `grpId`, and, when it builds by paragraph, by its shape and that. */
function entryKey(spid: number | string | undefined, build: number | string | undefined): string {
  return `${spid}/${build}`;
}

function entryKeysOf(entry: string): string[] {
  return ["grpId", "build"].map((name) => entryKey(getAttr(entry, "spid"), getAttr(entry, name)));
}

/** The entries that `list` lacks. A shape with any paragraph animation has one for all of them; any other, one for each. */
export function bldPsXml(placed: readonly PlacedAnimation[], list = ""): string {
  const present = new Set(findElements(list, "p:bldP").flatMap((span) => entryKeysOf(sliceSpan(list, span))));
  const animations = placed.map(({ animation }) => animation);
  const byParagraph = new Set(animations.filter(({ paragraph }) => paragraph !== undefined).map(({ spid }) => spid));
  let entries = "";
  for (const { animation, grpId } of placed) {
    const { spid } = animation;
    const build = byParagraph.has(spid) ? { uiExpand: 1, build: BY_PARAGRAPH } : undefined;
    const key = entryKey(spid, build?.build ?? grpId);
    if (!present.has(key)) entries += xmlTag("p:bldP", { spid, grpId, ...build });
    present.add(key);
  }
  return entries;
}

/** The entries of kept effects stay behind the new ones, as do entries of other kinds, for charts and diagrams. */
export function rebuildBldLst(timing: string, placed: readonly PlacedAnimation[]): string {
  const kept = placed.filter(({ keptNode }) => keptNode);
  const added = placed.filter(({ keptNode }) => !keptNode);
  const needed = new Set(
    kept.flatMap(({ animation: { spid, paragraph }, grpId }) =>
      (paragraph === undefined ? [grpId] : [grpId, BY_PARAGRAPH]).map((build) => entryKey(spid, build)),
    ),
  );
  const keepIfNeeded = (entry: string) => (entryKeysOf(entry).some((key) => needed.has(key)) ? entry : "");
  return rewriteBuildList(timing, (list) => {
    const rest = rewriteChildren(list, ["p:bldP"], keepIfNeeded);
    return insertChildAfter(rest, [], bldPsXml(added, rest));
  });
}

export function appendBldPs(timing: string, placed: readonly PlacedAnimation[]): string {
  return rewriteBuildList(timing, (list) => insertChildBefore(list, [], bldPsXml(placed, list)));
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
