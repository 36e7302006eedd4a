/** Updates animations that reveal a text line by line after the text was edited. They refer to lines by number. */
import { getAttr, patchAttrs, replaceElements, setAttr, sliceSpan } from "../../../../ooxml/index.ts";
import type { SlideModel } from "../../model/index.ts";
import { removeShapeTimingXml } from "../../patch/index.ts";
import { placeAnimations } from "./placement.ts";
import { readEffects, type TimedEffect } from "./read-timing.ts";
import { clickGroupsXml, nodeIdsAfter } from "./sequence-xml.ts";
import { rewriteChildNodes } from "./timing-patches.ts";
import { findEffectNodes, findTimeNode, wholeNumber } from "./timing-scan.ts";

export interface EditedLines {
  /** The new numbers by old line; undefined if the line has gone. */
  readonly numbers: readonly (number | undefined)[];
  /** The new lines, each with the present number of the line whose animation it copies. */
  readonly added: ReadonlyMap<number, number>;
}

/** Marks the animations of lines that no longer exist, which are then removed. */
const GONE = "gone";
const RANGES = ["p:pRg", "p:pgRg"];

/** Keeps each animation with its line, and deletes those of deleted lines. */
export function followEditedLines(slide: SlideModel, spid: number, lines: EditedLines): void {
  const followed = replaceElements(slide.bodySuffix, "p:timing", (timing) => {
    const renumbered = rewriteTargets(timing, spid, (first, last) => {
      const left = lines.numbers.slice(first, last + 1).filter((number) => number !== undefined);
      return left.length > 0 ? [Math.min(...left), Math.max(...left)] : undefined;
    });
    return renumbered === undefined ? timing : withAdded(renumbered, spid, lines.added);
  });
  const rest = removeShapeTimingXml(followed, new Set([GONE]));
  if (rest === slide.bodySuffix) return;
  slide.bodySuffix = rest;
  slide.structureDirty = true;
}

/** Changes the targets. Undefined if no animation is for single lines of the shape. */
function rewriteTargets(
  xml: string,
  spid: number,
  rewrite: (first: number, last: number) => readonly [number, number] | undefined,
): string | undefined {
  let isFound = false;
  const rewritten = replaceElements(xml, "p:spTgt", (target) => {
    if (wholeNumber(getAttr(target, "spid")) !== spid) return target;
    let isGone = false;
    const moved = RANGES.reduce(
      (text, name) =>
        replaceElements(text, name, (range) => {
          isFound = true;
          const first = wholeNumber(getAttr(range, "st")) ?? 0;
          const place = rewrite(first, wholeNumber(getAttr(range, "end")) ?? first);
          isGone ||= !place;
          return place ? patchAttrs(range, { st: place[0], end: place[1] }) : range;
        }),
      target,
    );
    return isGone ? setAttr(moved, "spid", GONE) : moved;
  });
  return isFound ? rewritten : undefined;
}

/** Gives an added line copies of another line's effects. A sequence that has unsupported effects isn't changed. */
function withAdded(timing: string, spid: number, added: EditedLines["added"]): string {
  const effects = readEffects(timing);
  const isOf = (line: number | undefined) => (effect: TimedEffect) =>
    effect.animation.spid === spid && effect.animation.paragraph === line;
  const copied = [...added].filter(([line, like]) => !effects.some(isOf(line)) && effects.some(isOf(like)));
  if (copied.length === 0 || findEffectNodes(timing).length > effects.length) return timing;

  const nextId = nodeIdsAfter(timing);
  const items = effects.flatMap((effect) => {
    const node = sliceSpan(timing, effect.node);
    const own = { animation: effect.animation, node };
    const copies = copied
      .filter(([, like]) => isOf(like)(effect))
      .map(([line]) => ({
        animation: { ...effect.animation, paragraph: line },
        node: withNewIds(rewriteTargets(node, spid, () => [line, line]) ?? node, nextId),
      }));
    return [...copies, own].sort((a, b) => (a.animation.paragraph ?? 0) - (b.animation.paragraph ?? 0));
  });
  const placed = placeAnimations(items.map(({ animation }) => animation)).map((item, index) => {
    const keptNode = items[index]?.node ?? "";
    return { ...item, keptNode };
  });
  return rewriteChildNodes(timing, findTimeNode(timing, "mainSeq"), () => clickGroupsXml(placed, nextId)) ?? timing;
}

function withNewIds(node: string, nextId: () => number): string {
  return node.replace(/(<p:cTn\s(?:[^>]*\s)?id=")\d+/g, (_, start: string) => start + nextId());
}
