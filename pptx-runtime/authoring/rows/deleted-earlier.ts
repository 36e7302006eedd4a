/**
 * Agents may delete an entry piece by piece, with a call for each. Its card is then gone when the last call empties its
 * place, but the cards that are left show where it was.
 */
import { minOf } from "../../../shared/index.ts";
import { areaOf, centreInside, hasText, intersectionArea, type NodeInfo, neighbours } from "../../analysis/index.ts";
import type { PxRect } from "../../render/index.ts";
import type { Batch } from "./batch.ts";
import { isAlike, isNear, kindOf, middleOf, type Part, partsOn, turned } from "./series.ts";

/** How much wider than usual the distance over a free place may be, relative to twice the usual one. */
const UNEVEN = 0.15;
/** The minimum number of elements that show a free place between them. */
const MOST = 3;
/** The minimum share of a place that a card in it covers, and of the card that is in the place. */
const FILLED = 0.7;

/** The batch together with the cards that were deleted before it, if it deletes what was left of their entries. */
export function withDeletedEarlier(batch: Batch): Batch {
  if (batch.deleted.size === 0) return batch;
  const cards = [false, true].flatMap((isColumn) => {
    const { axis, parts } = partsOn(batch.page, batch.infos, isColumn);
    const deleted = parts.filter(({ info }) => batch.deleted.has(info));
    const kinds: Part[][] = [];
    for (const part of parts.filter(({ info }) => kindOf(info) !== "text" && info.type !== "group")) {
      const own = kinds.find(([first]) => first && isAlike(first, part));
      if (own) own.push(part);
      else kinds.push([part]);
    }
    // A card that is larger than the others isn't of their kind, but fills its place.
    const isFree = (place: PxRect) =>
      !parts.some(
        ({ info, box }) =>
          kindOf(info) !== "text" &&
          intersectionArea(box, place) > FILLED * areaOf(place) &&
          areaOf(place) > FILLED * areaOf(box),
      );
    return kinds.flatMap((kind) =>
      freePlaces(kind)
        .filter(isFree)
        .filter((place) =>
          deleted.some(({ box }) => centreInside(box, place) && !kind.some((part) => part.box === box)),
        )
        .map((place) => cardAt(kind[0]?.info, turned(place, axis))),
    );
  });
  const found = cards.flatMap((card) => card ?? []);
  const separate = found.filter(
    (card, at) =>
      !found
        .slice(0, at)
        .some((other) => isNear(other.x, card.x) && isNear(other.y, card.y) && isNear(other.w, card.w)),
  );
  return { ...batch, infos: [...batch.infos, ...separate], deleted: new Set([...batch.deleted, ...separate]) };
}

/** Where a line of equal elements lacks one: between two of them, or in line with those of the other lines. */
function freePlaces(kind: readonly Part[]): PxRect[] {
  const lines: PxRect[][] = [];
  for (const { box } of kind) {
    const own = lines.find(([first]) => first && isNear(first.y, box.y));
    if (own) own.push(box);
    else lines.push([box]);
  }
  const starts = kind
    .map(({ box }) => box.x)
    .filter((x, at, all) => !all.slice(0, at).some((other) => isNear(other, x)));
  // All lines of a grid are full, but for the last one, and one from which a card has gone.
  const isGrid = lines.length > 1 && lines.filter((line) => line.length < starts.length).length <= 2;
  return lines.flatMap((line) => {
    const sorted = line.toSorted((a, b) => a.x - b.x);
    const [first] = sorted;
    if (!first || kind.length < MOST) return [];
    const distances = neighbours(sorted).map(([one, next]) => middleOf(next) - middleOf(one));
    const usual = minOf(distances, Number.POSITIVE_INFINITY);
    const between = neighbours(sorted).flatMap(([one, next], at) =>
      line.length >= MOST && Math.abs((distances[at] ?? 0) / 2 - usual) <= UNEVEN * usual ? (one.x + next.x) / 2 : [],
    );
    const inColumns = isGrid && line.length === starts.length - 1 ? starts : [];
    const open = [...between, ...inColumns].filter((x) => !line.some((box) => isNear(box.x, x)));
    return open.filter((x, at) => !open.slice(0, at).some((other) => isNear(other, x))).map((x) => ({ ...first, x }));
  });
}

function cardAt(like: NodeInfo | undefined, { x, y, w, h }: PxRect): NodeInfo | undefined {
  // It counts as a text where the others have one, but says nothing.
  return like && { ...like, x, y, w, h, id: "", text: hasText(like) ? "–" : "" };
}
