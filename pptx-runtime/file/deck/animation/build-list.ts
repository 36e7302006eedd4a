/**
 * Updates the timing's build list, which tells for each animated shape whether it appears as a whole or by paragraph.
 */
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

/** The key of an entry: its shape and `grpId`, or only the shape if it appears by paragraph. */
function entryKey(spid: number | string | undefined, build: number | string | undefined): string {
  return `${spid}/${build}`;
}

function entryKeysOf(entry: string): string[] {
  return ["grpId", "build"].map((name) => entryKey(getAttr(entry, "spid"), getAttr(entry, name)));
}

/**
 * The entries that are missing in `list`. A shape with any animated paragraph has one entry for all of its animations,
 * and any other shape one for each.
 */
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

/**
 * Rebuilds the list. The entries of kept effects come after the new ones, together with those for charts and diagrams.
 */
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

/** Changes the build list. A missing one is created, and an empty one is removed, since the format doesn't allow it. */
function rewriteBuildList(timing: string, rewrite: (list: string) => string): string {
  const rewriteOrDrop = (list: string) => {
    const rewritten = rewrite(list);
    return ownChildren(rewritten).length > 0 ? rewritten : "";
  };
  return ownChild(timing, ["p:bldLst"])
    ? rewriteChildren(timing, ["p:bldLst"], rewriteOrDrop)
    : insertChildBefore(timing, ["p:extLst"], rewriteOrDrop("<p:bldLst/>"));
}
