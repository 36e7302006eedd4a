/** Finds words in the wrong place: across a line or a picture, outside of their card, or over other words. */
import { groupBy, sumOf } from "../../../shared/index.ts";
import type { PxRect, RenderSlide } from "../../render/index.ts";
import { areaOf, bottomOf, deepIntersection, intersectionArea, liesWithin, rightOf, unionRect } from "../rectangles.ts";
import { hasWords } from "../space/content-area.ts";
import { bestBy } from "../tally.ts";
import { isCardShape } from "./cards.ts";
import { type AuditEntry, decorationLayers, isContent, type Layer, type RunRect } from "./entries.ts";
import { type AuditIssue, normalIssue } from "./issue.ts";
import { coversPoint, isFreeform, isRectangular, opaqueColor } from "./paint.ts";

/** The maximum thickness of a line. */
export const THIN_PX = 6;
/** The length of a line that words may cover. */
const CROSSING_PX = 12;
/**
 * The part of a line's height in which its letters are. Elements that only cross its upper or lower edge are drawn over
 * it or under it.
 */
const LETTERS = { from: 0.2, to: 0.85 };
const ESCAPE_PX = 4;
/** The share of its frame by which a text is on a card. */
const ON_CARD_SHARE = 0.9;
const MEETING = { depth: 6, area: 60 };
/**
 * The share of a text's words on a picture. With less, the text only touches the picture, and with more, it was placed
 * there intentionally.
 */
const ACROSS = { least: 0.15, most: 0.9 };

export function strayWordIssues(slide: RenderSlide, entries: readonly AuditEntry[]): AuditIssue[] {
  const texts = entries.filter((entry) => entry.textRuns.length > 0);
  const painted = [...decorationLayers(slide), ...entries];
  const lines = painted.filter(isLine);
  const cards = entries.filter((entry) => isCardShape(entry) && entry.shape && isRectangular(entry.shape));
  const pictures = entries.filter((entry) => entry.node.type === "picture" && isContent(entry));
  return texts.flatMap((text) => [
    ...lines.filter((line) => crosses(line, text, painted)).map((line) => crossed(text, line)),
    ...pictures.filter((picture) => runsAcross(text, picture)).map((picture) => across(text, picture)),
    ...outOfCard(text, cards),
    ...onOthers(text, texts),
  ]);
}

function isLine({ shape, w, h }: Layer): boolean {
  if (shape?.box.rotationDeg !== 0 || hasWords(shape)) return false;
  const isSeen = shape.stroke !== undefined || (Math.min(w, h) > 0 && opaqueColor(shape.fill) !== undefined);
  return isSeen && Math.min(w, h) < THIN_PX && Math.max(w, h) >= CROSSING_PX;
}

function crossed(text: AuditEntry, line: Layer | AuditEntry): AuditIssue {
  const name = "label" in line ? `the line ${line.label}` : `the template's own line at y ${Math.round(line.y)}`;
  return normalIssue("overlap", `Overlap: ${text.label} text is crossed by ${name}`);
}

/**
 * Tells whether a line crosses the words of a text. If the text has an opaque background, which covers the line, it was
 * placed there intentionally.
 */
function crosses(line: Layer, text: AuditEntry, painted: readonly Layer[]): boolean {
  const met = wordCrossed(line, text.textRuns);
  if (!met) return false;
  const [x, y] = line.w >= line.h ? [met.x + met.w / 2, line.y + line.h / 2] : [line.x + line.w / 2, met.y + met.h / 2];
  return !painted
    .slice(painted.indexOf(line) + 1, painted.indexOf(text) + 1)
    .some(({ shape, ...layer }) => shape && opaqueColor(shape.fill) && coversPoint({ ...layer, shape }, x, y));
}

/** The word that a line crosses. The line can be over its letters, or between two lines of text. */
export function wordCrossed(line: PxRect, words: readonly RunRect[]): PxRect | undefined {
  const [x, y] = [line.x + line.w / 2, line.y + line.h / 2];
  if (line.w < line.h) {
    return words.find(
      (word) =>
        x > word.x + 2 &&
        x < rightOf(word) - 2 &&
        Math.min(bottomOf(line), bottomOf(word)) - Math.max(line.y, word.y) >= CROSSING_PX,
    );
  }
  const through = words.find(
    (word) =>
      y > word.y + LETTERS.from * word.h && y < word.y + LETTERS.to * word.h && commonLength(line, word) >= CROSSING_PX,
  );
  const paragraphs = groupBy(words, ({ paragraph }) => paragraph);
  return through ?? [...paragraphs.values()].flatMap((lines) => wordBelow(line, lines) ?? [])[0];
}

function wordBelow(line: PxRect, words: readonly PxRect[]): PxRect | undefined {
  const along = words.filter((word) => commonLength(line, word) >= CROSSING_PX);
  const middle = line.y + line.h / 2;
  const below = along.find((word) => word.y + word.h / 2 > middle);
  return along.some((word) => word.y + word.h / 2 < middle) ? below : undefined;
}

function commonLength(a: PxRect, b: PxRect): number {
  return Math.min(rightOf(a), rightOf(b)) - Math.max(a.x, b.x);
}

/**
 * Tells whether a text runs across a picture. Overlapping frames tell little, since a text's frame is often wider than
 * its words. An overflow is a finding of its own.
 */
function runsAcross(text: AuditEntry, picture: AuditEntry): boolean {
  const words = text.textRuns.filter((word) => liesWithin(word, text, ESCAPE_PX));
  const covered = sumOf(words.map((word) => intersectionArea(word, picture))) / sumOf(text.textRuns.map(areaOf));
  return covered >= ACROSS.least && covered <= ACROSS.most;
}

function across(text: AuditEntry, picture: AuditEntry): AuditIssue {
  return normalIssue("overlap", `Overlap: ${text.label} text runs across ${picture.label}`);
}

function outOfCard(text: AuditEntry, cards: readonly AuditEntry[]): AuditIssue[] {
  const [first] = text.textRuns;
  const words = unionRect(text.textRuns);
  const card = bestBy(
    cards.filter(
      (each) =>
        each.nodeIndex < text.nodeIndex &&
        !isFreeform(each) &&
        first !== undefined &&
        liesWithin(first, each, 0) &&
        intersectionArea(each, text) >= ON_CARD_SHARE * areaOf(text),
    ),
    (each) => -areaOf(each),
  );
  const past = card && words ? Math.round(bottomOf(words) - bottomOf(card)) : 0;
  if (!card || past <= ESCAPE_PX) return [];
  return [normalIssue("overflow", `Text overflow: ${text.label} text runs ${past}px past the bottom of ${card.label}`)];
}

/**
 * Finds texts that overlap others. If the outlines of the letters are known, these are compared, and overlapping frames
 * are named as such.
 */
function onOthers(text: AuditEntry, texts: readonly AuditEntry[]): AuditIssue[] {
  if (text.inkKind === "trusted-ink") return [];
  const strays = text.textRuns.filter((word) => !liesWithin(word, text, ESCAPE_PX));
  const meets = (a: PxRect, b: PxRect) => deepIntersection(a, b, MEETING.depth, MEETING.area) !== undefined;
  const met = texts.find(
    (other) =>
      other !== text &&
      isContent(other) &&
      intersectionArea(other, text) === 0 &&
      other.textRuns.some((word) => strays.some((stray) => meets(stray, word))),
  );
  return met ? [normalIssue("overlap", `Overlap: ${text.label} text lies on that of ${met.label}`)] : [];
}
