/**
 * Determines the edits that turn the document's text into the edited one. They only contain differences, so everything
 * else is kept.
 */
import type { EditParagraph, EditRun } from "../../../../pptx-runtime/contract/index.ts";
import { compact, groupBy, isSameJson, maxOf } from "../../../../shared/index.ts";
import { NO_ORIGIN, type Paragraph, type ParagraphFormat, type Run, type RunLook } from "./paragraphs.ts";

/** An index that no run has. It is used for text that starts without a format. */
const NO_RUN = 1_000_000;

interface HeldRun {
  readonly run: Run;
  readonly srcPara: number;
  readonly srcRun: number;
}

export function editRecords(edited: readonly Paragraph[], held: readonly Paragraph[]): EditParagraph[] {
  const heldRuns = held.flatMap(({ runs }, srcPara) => runs.map((run, srcRun) => ({ run, srcPara, srcRun })));
  const byOrigin = groupBy(heldRuns, ({ run }) => run.origin);
  let above = -1;
  return edited.map((paragraph, index) => {
    const srcPara =
      sourceParagraph(paragraph, held, above, edited.slice(index + 1)) ?? Math.min(index, held.length - 1);
    above = srcPara;
    // If a deletion has been saved, text that is restored by undo no longer has a source.
    const neighbours = () => heldRuns.filter((at) => at.srcPara === srcPara);
    const runs = paragraph.runs.map((run) => {
      const kin = run.origin === NO_ORIGIN ? [] : (byOrigin.get(run.origin) ?? neighbours());
      return runRecord(run, sourceRun(run, kin, srcPara), srcPara);
    });
    return { srcPara, runs, ...formatChanges(paragraph.format, held[srcPara]?.format ?? {}) };
  });
}

/** The first candidate with the highest score. Each is scored once, since a long text has many. */
function best<Candidate>(candidates: readonly Candidate[], score: (candidate: Candidate) => number) {
  const scores = candidates.map(score);
  return candidates[scores.indexOf(maxOf(scores, 0))];
}

const textOf = ({ runs }: Paragraph) => runs.map(({ text }) => text).join("");

/**
 * Finds the paragraph of the document that an edited one continues. Lines that were typed in one go have the same
 * origin. A changed line continues the next of these that no longer exists, and a new line the one above it.
 */
function sourceParagraph(
  paragraph: Paragraph,
  held: readonly Paragraph[],
  above: number,
  below: readonly Paragraph[],
): number | undefined {
  const text = textOf(paragraph);
  const comesLater = (at: Paragraph) => below.some((one) => one.origin === at.origin && textOf(one) === textOf(at));
  const kin = [...held.entries()].filter(([, at]) => at.origin === paragraph.origin);
  return best(kin, ([index, at]) => {
    const isSameText = textOf(at) === text;
    const isNext = index === above + 1 && (isSameText || !comesLater(at));
    return (
      8 * Number(isSameJson(at.format, paragraph.format)) +
      4 * Number(isSameText) +
      2 * Number(isNext) +
      Number(index === above)
    );
  })?.[0];
}

/**
 * Finds the run of the document that an edited one continues. Only fields can continue fields, since text would
 * otherwise become one.
 */
function sourceRun({ text, field, look }: Run, kin: readonly HeldRun[], srcPara: number): HeldRun | undefined {
  return best(
    kin.filter(({ run }) => run.field === field),
    (at) =>
      4 * Number(isSameJson(at.run.look, look)) + 2 * Number(at.run.text === text) + Number(at.srcPara === srcPara),
  );
}

function runRecord({ text, origin, look }: Run, source: HeldRun | undefined, srcPara: number): EditRun {
  if (origin === NO_ORIGIN) return { text, srcRun: NO_RUN, link: look.link };
  const changed = <Key extends keyof RunLook>(key: Key) =>
    isSameJson(look[key], source?.run.look[key]) ? undefined : look[key];
  return compact({
    text,
    srcRun: source?.srcRun ?? NO_RUN,
    srcPara: source?.srcPara === srcPara ? undefined : source?.srcPara,
    ...fontChanges(look, source?.run.look),
    fontSize: changed("fontSize"),
    bold: changed("bold"),
    italic: changed("italic"),
    underline: changed("underline"),
    strike: changed("strike"),
    color: changed("color"),
    baseline: changed("baseline"),
    link: changed("link"),
  });
}

function fontChanges({ fontFamily, latinFamily }: RunLook, held?: RunLook): Pick<EditRun, "fontFamily" | "eaFont"> {
  if (fontFamily === held?.fontFamily && latinFamily === held.latinFamily) return {};
  return latinFamily ? { fontFamily: latinFamily, eaFont: fontFamily } : { fontFamily };
}

function formatChanges(format: ParagraphFormat, held: ParagraphFormat): Omit<EditParagraph, "runs"> {
  const changed = <Value>(read: (of: ParagraphFormat) => Value) =>
    read(format) === read(held) ? undefined : read(format);
  const bulletChar = changed(({ bullet }) => (bullet?.type === "char" ? bullet.char : undefined));
  return compact({
    align: changed(({ align = "left" }) => align),
    level: changed(({ level = 0 }) => level),
    bullet: bulletChar ? "char" : changed(({ bullet }) => bullet?.type ?? "none"),
    bulletChar,
    lineSpacingPct: changed(({ lineHeight, lineExact }) => (lineExact === undefined ? (lineHeight ?? 100) : undefined)),
    spaceBeforePt: changed(({ spaceBefore, spaceBeforePct }) => (spaceBeforePct ? undefined : (spaceBefore ?? 0))),
    spaceAfterPt: changed(({ spaceAfter, spaceAfterPct }) => (spaceAfterPct ? undefined : (spaceAfter ?? 0))),
  });
}
