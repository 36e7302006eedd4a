/**
 * Finds sub-points in the plain text of a list, in which they are indented by tabs or spaces, or begin with a dash if
 * the other points don't. They get the level that the text can't express.
 */
import { sumOf } from "../../../shared/index.ts";
import {
  continuedRuns,
  DEEPEST_LEVEL,
  type DressedRun,
  isRewritten,
  isWritten,
  type ParagraphModel,
  paragraphPlainText,
} from "../../file/index.ts";
import type { EditParagraph, EditRun } from "./edit-paragraphs.ts";
import type { SourceLine } from "./soft-lines.ts";

interface Point extends Pick<ParagraphModel, "level" | "marL" | "bullet"> {
  readonly runs: readonly DressedRun[];
}

/** The position of a point in the hierarchy of its list. */
interface Placed {
  /** The index of the old paragraph whose format it has. */
  readonly srcPara: number;
  readonly level: number;
  readonly marL: number;
  readonly isBulleted: boolean;
}

interface Start {
  /** In spaces. */
  readonly indent: number;
  readonly mark: string;
  /** In characters. */
  readonly length: number;
}

const START = /^(?<indent>[^\S\n]*)(?:(?<mark>[-–—*•·●○◦▪‣])[^\S\n]+)?/u;
const TYPED_NUMBER = /^\s*[(（]?\d{1,3}[.．、)）](?!\d)/u;
const WIDE = /[\t\u3000]/g;
/** The minimum indent of a sub-point in spaces. A single space may be a mistake. */
const SET_IN = 2;

/**
 * The old lines whose formats a new text can take over. If the new text has no sub-points, these are only the main
 * points, even if a new line resembles an old sub-point.
 */
export function continuableLines<Line extends SourceLine>(
  old: readonly Point[],
  lines: readonly Line[],
  sent: readonly string[],
): readonly Line[] {
  const isList = old.some(isBulleted);
  const points = old.filter((point) => isWritten(paragraphPlainText(point)) && (isBulleted(point) || !isList));
  const main = Math.min(...points.map(({ level = 0 }) => level));
  const isMain = ({ paragraph }: Line) => (old[paragraph]?.level ?? 0) <= main;
  if (lines.every(isMain) || isTyped(old) || linesBelow(isList, sent).includes(true)) return lines;
  return isRewritten(lines.map(paragraphPlainText), sent) ? lines.filter(isMain) : lines;
}

/**
 * Gives lines that are marked as sub-points their level and format. Lists whose marks are typed characters stay as they
 * are.
 */
export function withSubPoints(old: readonly Point[], edited: readonly EditParagraph[]): EditParagraph[] {
  const texts = edited.map(paragraphPlainText);
  const starts = texts.map(startOf);
  const first = starts[texts.findIndex(isWritten)];
  const oldTexts = old.map(paragraphPlainText);
  if (!first || isTyped(old) || edited.some(({ level }) => level !== undefined)) return [...edited];

  const isList = old.some(isBulleted);
  const isBelow = linesBelow(isList, texts);
  if (!isBelow.includes(true) || isBelow[texts.findIndex(isWritten)]) return [...edited];

  const indents = [...new Set(starts.filter((_, at) => isBelow[at]).map(({ indent }) => indent))].sort((a, b) => a - b);
  const depths = starts.map(({ indent }, at) => (isBelow[at] ? indents.indexOf(indent) + 1 : 0));
  const written = old.map(placed).filter(({ srcPara }) => isWritten(oldTexts[srcPara]));
  // If the whole text was deleted, only the format of its first point is left.
  const points = written.length > 0 ? written : old.map(placed);
  const main = points.filter(({ isBulleted }) => isBulleted || !isList).sort(byDepth)[0];
  // If the old sub-points are marked, too, all lines without a mark are main points.
  const areAllMarked = !texts.some((text, at) => {
    const same = points.find(({ srcPara }) => oldTexts[srcPara] === text);
    return !isBelow[at] && main && same && byDepth(same, main) > 0;
  });

  const places: Placed[] = [];
  return edited.map((paragraph, at) => {
    const own = placed(old[paragraph.srcPara ?? at] ?? { runs: [] }, paragraph.srcPara ?? at);
    const aboveAt = depths.slice(0, at).findLastIndex((depth) => depth < (depths[at] ?? 0));
    const above = places[aboveAt];
    const isMain = areAllMarked && main && !oldTexts.includes(texts[at] ?? "") && byDepth(own, main) > 0;
    const place =
      above && main ? belowPoint(own, above, { main, points, isAboveMarked: isBelow[aboveAt] }) : isMain ? main : own;
    places.push(place);
    return isBelow[at] || place !== own ? moved(old, paragraph, own, place, starts[at]) : paragraph;
  });
}

/** Whether the marks or indents of a list are typed characters. */
function isTyped(points: readonly Point[]): boolean {
  return points.map(paragraphPlainText).some((text) => startOf(text).length > 0 || TYPED_NUMBER.test(text));
}

/** Tells for each line whether it is marked as a sub-point. */
function linesBelow(isList: boolean, texts: readonly string[]): boolean[] {
  const first = startOf(texts.find(isWritten) ?? "");
  return texts.map((text) => {
    if (!isWritten(text)) return false;
    const { indent, mark } = startOf(text);
    return isList ? indent >= first.indent + SET_IN || (mark !== "" && mark !== first.mark) : text.startsWith("\t");
  });
}

function startOf(text: string): Start {
  const { 0: whole = "", groups: { indent = "", mark = "" } = {} } = START.exec(text) ?? {};
  return { indent: indent.replace(WIDE, "  ").length, mark, length: whole.length };
}

function isBulleted({ bullet }: Point): boolean {
  return bullet !== undefined && bullet.type !== "none";
}

function placed(point: Point, srcPara: number): Placed {
  return { srcPara, level: point.level ?? 0, marL: point.marL ?? 0, isBulleted: isBulleted(point) };
}

function byDepth(point: Placed, other: Placed): number {
  return point.level - other.level || point.marL - other.marL;
}

interface List {
  readonly main: Placed;
  readonly points: readonly Placed[];
  /** Whether the line above is marked as a sub-point, too. */
  readonly isAboveMarked: boolean | undefined;
}

/** The position of a line that is marked as a sub-point of the one above. */
function belowPoint(own: Placed, above: Placed, { main, points, isAboveMarked }: List): Placed {
  // The points below a heading are main points.
  if (main.isBulleted && !above.isBulleted) return byDepth(own, main) === 0 ? own : main;
  // The old text was read without its levels, so the line above can be a sub-point itself.
  const isBeside = !isAboveMarked && byDepth(above, main) > 0;
  if (byDepth(own, above) > (isBeside ? -1 : 0)) return own;
  if (isBeside) return above;
  const deeper = points.filter((point) => byDepth(point, above) > 0).sort(byDepth)[0];
  return deeper ?? { ...above, level: Math.min(above.level + 1, DEEPEST_LEVEL) };
}

function moved(
  old: readonly Point[],
  paragraph: EditParagraph,
  own: Placed,
  { srcPara, level }: Placed,
  start: Start | undefined,
): EditParagraph {
  const runs = withoutStart(paragraph.runs, start?.length ?? 0);
  const like = old[srcPara];
  const isNumbered = like?.bullet?.type === "number" && start?.mark;
  return {
    ...paragraph,
    srcPara,
    runs: srcPara === own.srcPara || !like ? runs : likeRuns(like, runs),
    ...(level !== (like?.level ?? 0) && { level, ...(isNumbered && { bullet: "char", bulletChar: "–" }) }),
  };
}

function withoutStart(runs: readonly EditRun[], length: number): EditRun[] {
  return runs.map((run, at) => {
    const before = sumOf(runs.slice(0, at).map(({ text }) => text.length));
    return { ...run, text: run.text.slice(Math.max(0, length - before)) };
  });
}

function likeRuns({ runs: source }: Point, runs: readonly EditRun[]): EditRun[] {
  const [run, another] = runs.filter(({ text }) => text);
  if (!run || another) return runs.map(({ srcRun: _, ...rest }) => rest);
  return continuedRuns(source, run.text).map((continued) => ({ ...run, ...continued }));
}
