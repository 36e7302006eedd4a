/** Prepares texts for a placeholder, which determines their looks. */
import { isOneOf, isRecord } from "../../../shared/index.ts";
import { runsOf, runsWithoutStart, TYPED_BULLET, textOf, typedLevels } from "../drawn/sent-texts.ts";

/** The fields of a run that a placeholder doesn't override. */
const KEPT_OF_RUN = ["text", "bold", "italic", "underline", "link"];
const LOOKS_OF_RUN = ["fontSize", "fontSizePt", "fontFamily", "eaFont", "color"];
/**
 * List kinds that a paragraph keeps. The placeholder decides on bullets, but only the writer knows whether points are
 * numbered.
 */
const KEPT_LISTS = ["number", "none"] as const;
/** Matches a quotation, which is no point of a list. */
const QUOTED = /^\s*["“”„«「『]/;
/** The maximum number of a quotation's paragraphs: the words, and who said them. */
const MAX_QUOTE_PARAGRAPHS = 2;
/** Matches a typed number, as in "1. Plan" or "（1）计划", but not in "1.5 km". */
const TYPED_NUMBER = /^\s*[(（]?(\d{1,2})[.．、)）](?!\d)\s*/;

export interface PlacedParagraph {
  readonly runs: Record<string, unknown>[];
  readonly level?: unknown;
  readonly bullet?: (typeof KEPT_LISTS)[number] | "char";
}

/**
 * Prepares texts for a placeholder: sizes, colours and typed bullets are removed, since the placeholder determines
 * them, and line breaks become paragraphs.
 */
export function inPlacesLooks(sent: readonly unknown[]): PlacedParagraph[] {
  const kept = KEPT_OF_RUN.filter((key) => key !== "bold" || !isAllBold(sent));
  const paragraphs = sent.flatMap((paragraph) => {
    const runs = runsOf(paragraph).map((run) => ({
      ...Object.fromEntries(kept.flatMap((key) => (run[key] === undefined ? [] : [[key, run[key]]]))),
      text: String(run.text ?? ""),
    }));
    const [only, another] = runs;
    const lines = only && !another ? only.text.split("\n").map((text) => [{ ...only, text }]) : [runs];
    const { level, bullet } = isRecord(paragraph) ? paragraph : {};
    const list = isRecord(bullet) ? bullet.type : bullet;
    const format = { ...(level !== undefined && { level }), ...(isOneOf(list, KEPT_LISTS) && { bullet: list }) };
    return lines.map((line) => ({ ...format, runs: line }));
  });
  if (QUOTED.test(textOf(paragraphs)) && paragraphs.length <= MAX_QUOTE_PARAGRAPHS)
    return paragraphs.map((paragraph) => ({ bullet: "none", ...paragraph }));
  const points = paragraphs.filter(({ level }) => !level);
  const isCounted =
    points.length > 1 && points.every((point, index) => Number(TYPED_NUMBER.exec(textOf([point]))?.[1]) === index + 1);
  const levels = typedLevels(paragraphs.map((paragraph) => textOf([paragraph])));
  return paragraphs.map((paragraph, index) => {
    if (isCounted && points.includes(paragraph)) return { ...withoutStart(paragraph, TYPED_NUMBER), bullet: "number" };
    const level = levels[index];
    return { ...(level && { level }), ...withoutStart(paragraph, TYPED_BULLET) };
  });
}

/** The names of the looks in `sent` that the placeholder overrides. */
export function overruledLooks(sent: readonly unknown[]): string[] {
  const runs = sent.flatMap(runsOf);
  const given = LOOKS_OF_RUN.filter((key) => runs.some((run) => run[key] !== undefined));
  return isAllBold(sent) ? [...given, "bold"] : given;
}

/** Tells whether all text is bold, so that bold type doesn't highlight anything. */
function isAllBold(sent: readonly unknown[]): boolean {
  const runs = sent.flatMap(runsOf);
  return runs.length > 0 && runs.every(({ bold }) => bold === true);
}

function withoutStart(paragraph: PlacedParagraph, start: RegExp): PlacedParagraph {
  return { ...paragraph, runs: runsWithoutStart(paragraph.runs, start) };
}
