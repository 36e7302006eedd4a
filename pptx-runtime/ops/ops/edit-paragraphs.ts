/** Merges edited paragraphs into those that they continue, so that everything is kept that the edit doesn't mention. */
import { z } from "zod";
import { compact, deepCopy } from "../../../shared/index.ts";
import {
  continuedLines,
  continuedRuns,
  DEEPEST_LEVEL,
  encodeRunLink,
  moveToLevel,
  outerBlanks,
  type ParagraphFormatPatch,
  type ParagraphModel,
  type ParagraphOrigin,
  paragraphPlainText,
  plainest,
  type RunModel,
  setInLike,
  stressedIn,
  stretchesOf,
} from "../../file/index.ts";
import { nullAsAbsent } from "../fields.ts";
import { PERCENT } from "../ranges.ts";
import { joinedLines, placesOf, sourceLines } from "./soft-lines.ts";
import { continuableLines, withSubPoints } from "./sub-points.ts";

export const TEXT_ALIGN = z.enum(["left", "center", "right", "justify", "distribute"]);
export const BULLET_KIND = z.enum(["none", "number", "char"]);

export const LINK_TARGET = z.discriminatedUnion("kind", [
  z.object({ kind: z.literal("url"), url: z.string() }),
  z.object({ kind: z.literal("slide"), slideIndex: z.int() }),
]);

/** A field that keeps its value if it is null or missing. */
const orAsItIs = <T>(schema: z.ZodType<T>) => nullAsAbsent(schema).optional();

export const EDIT_RUN = z.object({
  text: z.string(),
  bold: orAsItIs(z.boolean()),
  italic: orAsItIs(z.boolean()),
  underline: orAsItIs(z.boolean()),
  strike: orAsItIs(z.boolean()),
  /** Points. */
  fontSize: orAsItIs(z.number()),
  fontFamily: orAsItIs(z.string()),
  /** The East Asian font. Null clears it. */
  eaFont: z.string().nullish(),
  color: orAsItIs(z.string()),
  /** The baseline shift, in percent of the font size. Only a change of its sign has an effect. */
  baseline: orAsItIs(PERCENT),
  /** The link. Null removes it. */
  link: LINK_TARGET.nullish(),
  /**
   * Whether the run stands out from the others. It then looks like the words that stood out in the source paragraph, or
   * else is bold.
   */
  stressed: orAsItIs(z.boolean()),
  /**
   * The run of the source paragraph that this one continues. By default, it is the one at the same position, or else
   * the first.
   */
  srcRun: orAsItIs(z.int()),
  /** The paragraph to which `srcRun` refers, for a run that was moved to another one. */
  srcPara: orAsItIs(z.int()),
});

export const EDIT_PARAGRAPH = z.object({
  runs: z.array(EDIT_RUN),
  align: orAsItIs(TEXT_ALIGN),
  /** The text runs from right to left. */
  rtl: orAsItIs(z.boolean()),
  bullet: orAsItIs(BULLET_KIND.or(z.literal(""))),
  bulletChar: orAsItIs(z.string()),
  level: orAsItIs(z.int().min(0).max(DEEPEST_LEVEL)),
  lineSpacingPct: orAsItIs(z.number()),
  spaceBeforePt: orAsItIs(z.number()),
  spaceAfterPt: orAsItIs(z.number()),
  /**
   * The existing paragraph that this one continues. By default, it is the one at the same position, or else the last.
   */
  srcPara: orAsItIs(z.int()),
});

export type EditRun = z.infer<typeof EDIT_RUN>;
export type EditParagraph = z.infer<typeof EDIT_PARAGRAPH>;

/** The Latin names of fonts by their Chinese names. */
const FONT_ALIAS: ReadonlyMap<string, string> = new Map([
  ["微软雅黑", "microsoft yahei"],
  ["苹方", "pingfang sc"],
  ["宋体", "simsun"],
  ["黑体", "simhei"],
  ["楷体", "kaiti"],
  ["仿宋", "fangsong"],
  ["等线", "dengxian"],
]);

/** Returns a new record for each edited paragraph. Old paragraphs that no edited one continues are dropped. */
export function applyEditParagraphs(
  old: readonly ParagraphModel[],
  edited: readonly EditParagraph[],
): ParagraphModel[] {
  return edited.map((edit, index) => mergeParagraph(sourceParagraph(old, edit, index), edit, old));
}

/** The paragraph that an edited one continues. If there is none, it is empty. */
export function sourceParagraph(old: readonly ParagraphModel[], edit: EditParagraph, index: number): ParagraphModel {
  return old[sourceParagraphIndex(old, edit, index)] ?? { runs: [] };
}

/**
 * The index of the paragraph whose format an edited one takes. Text that is added at the end looks like the text before
 * it.
 */
function sourceParagraphIndex(old: readonly ParagraphModel[], { srcPara }: EditParagraph, index: number): number {
  return srcPara ?? Math.min(index, old.length - 1);
}

/** The sources of an edited paragraph and its runs, for the writer of their XML. */
export function paragraphOrigin(old: readonly ParagraphModel[], edit: EditParagraph, index: number): ParagraphOrigin {
  const { runs } = sourceParagraph(old, edit, index);
  return {
    paragraph: sourceParagraphIndex(old, edit, index),
    runs: edit.runs.map((run, place) => sourceRunIndex(runs, run, place)),
    runParagraphs: edit.runs.map(({ srcPara }) => srcPara),
  };
}

/**
 * Finds the sources of edited paragraphs that name none. Such an edit replaces a whole text: each line looks like the
 * one that it rewords, soft breaks stay soft, and empty lines around the text are kept. Edits that name any sources keep
 * them.
 */
export function withSources(old: readonly ParagraphModel[], edited: readonly EditParagraph[]): EditParagraph[] {
  const namesSource = ({ srcPara, runs }: EditParagraph) =>
    srcPara !== undefined || runs.some((run) => run.srcPara !== undefined);
  const isWhole = old.length > 0 && !edited.some(namesSource);
  return (isWhole ? rewordedText(old, withOwnPoints(old, edited)) : edited).map((paragraph, index) => ({
    ...paragraph,
    runs: withStress(sourceParagraph(old, paragraph, index).runs, paragraph.runs),
  }));
}

function rewordedText(old: readonly ParagraphModel[], edited: readonly EditParagraph[]): EditParagraph[] {
  const sent = edited.map(paragraphPlainText);
  const lines = sourceLines(old, sent);
  const namesLevels = edited.some(({ level }) => level !== undefined);
  const sources = namesLevels ? lines : continuableLines(old, lines, sent);
  const texts = sources.map(paragraphPlainText);
  const { before, after } = outerBlanks(texts, sent);
  const blank = (): EditParagraph => ({ runs: [{ text: "" }] });
  const whole = [...before.map(blank), ...edited, ...after.map(blank)];
  const continued = continuedLines(texts, whole.map(paragraphPlainText), {
    ...placesOf(old, sources),
    newLevels: namesLevels ? whole.map(({ level = 0 }) => level) : [],
  });
  const reworded = whole.map((line, index) => rewordedLine(sources[continued[index]?.source ?? 0]?.runs ?? [], line));
  return withSubPoints(old, joinedLines(sources, continued, reworded));
}

/** Models also send all points of a list as one run with line breaks. */
function withOwnPoints(old: readonly ParagraphModel[], edited: readonly EditParagraph[]): readonly EditParagraph[] {
  const [paragraph, another] = edited;
  const [run, anotherRun] = paragraph?.runs ?? [];
  const points = old.filter(({ bullet }) => bullet && bullet.type !== "none");
  if (!paragraph || !run || another || anotherRun || points.length < 2) return edited;
  return run.text.split("\n").map((text) => ({ ...paragraph, runs: [{ ...run, text }] }));
}

function rewordedLine(source: readonly RunModel[], line: EditParagraph): EditParagraph {
  const [run, another] = line.runs;
  if (!run || another || run.srcRun !== undefined || run.stressed !== undefined) return line;
  const text = setInLike(paragraphPlainText({ runs: source }), run.text);
  return { ...line, runs: continuedRuns(source, text).map((continued) => ({ ...run, ...continued })) };
}

function withStress(source: readonly RunModel[], runs: readonly EditRun[]): EditRun[] {
  if (runs.every(({ stressed }) => stressed === undefined)) return [...runs];
  const plain = plainest(stretchesOf(source))?.srcRun ?? 0;
  const highlighted = stressedIn(source);
  const marked = runs.filter(({ stressed }) => stressed);
  return runs.map((run) => {
    if (run.stressed === undefined) return run;
    const like = run.stressed ? (highlighted[marked.indexOf(run)] ?? highlighted.at(-1)) : undefined;
    const isBold = run.stressed && !like;
    return { ...run, srcRun: run.srcRun ?? like?.srcRun ?? plain, ...(isBold && { bold: run.bold ?? true }) };
  });
}

function sourceRunIndex(sourceRuns: readonly RunModel[], { srcRun }: EditRun, place: number): number {
  return srcRun ?? (place < sourceRuns.length ? place : 0);
}

/** The bullets and spacings that edited paragraphs name, each with the position of its paragraph. */
export function collectParagraphFormatPatches(
  edited: readonly EditParagraph[],
): { index: number; patch: ParagraphFormatPatch }[] {
  return edited.flatMap(({ bullet, bulletChar, lineSpacingPct, spaceBeforePt, spaceAfterPt }, index) => {
    const patch = compact({
      bullet: bullet || undefined,
      bulletChar: (bullet === "char" && bulletChar) || undefined,
      lineSpacingPct,
      spaceBeforePt,
      spaceAfterPt,
    });
    return Object.keys(patch).length > 0 ? [{ index, patch }] : [];
  });
}

function mergeParagraph(
  { runs: sourceRuns, ...source }: ParagraphModel,
  { runs, align, rtl, level }: EditParagraph,
  old: readonly ParagraphModel[],
): ParagraphModel {
  const sourceRun = (run: EditRun, index: number) =>
    (run.srcPara === undefined ? sourceRuns : old[run.srcPara]?.runs)?.[sourceRunIndex(sourceRuns, run, index)];
  const paragraph: ParagraphModel = {
    ...deepCopy(source),
    runs: runs.map((run, index) => mergeRun(sourceRun(run, index) ?? { text: "" }, run)),
  };
  // An alignment that equals the inherited one stays inherited.
  if (align && align !== source.align) {
    paragraph.align = align;
    if (paragraph.pPrExplicit) paragraph.pPrExplicit.align = true;
  }
  if (rtl !== undefined) paragraph.rtl = rtl;
  if (level !== undefined) moveToLevel(paragraph, level);
  return paragraph;
}

/**
 * Merges an edited run into its source. Values that are marked as inherited aren't written, so a value that the edit
 * changes loses that mark.
 */
function mergeRun(source: RunModel, edit: EditRun): RunModel {
  const { text, bold, italic, underline, strike, fontSize, fontFamily, color } = edit;
  const run = {
    ...deepCopy(source),
    ...compact({ text, bold, italic, underline, strike, fontSize, fontFamily, color }),
  };
  if (strike === false) delete run.strikeStyle;
  if (underline === false) delete run.underlineStyle;
  // The flag writes an underline that was switched off explicitly. Otherwise links would still be underlined.
  if (run.underline && !source.underline) delete run.underlineImplicit;
  if (run.fontSize !== source.fontSize) delete run.fontSizeImplicit;
  // Otherwise, the gradient would be written instead of the new colour.
  if (rgbOf(run.color) !== rgbOf(source.color)) {
    remove(run, "colorFollowsTheme", "colorInherited", "gradient", "texture");
  }
  mergeTypefaces(run, source, edit);
  mergeBaseline(run, edit);
  mergeLink(run, edit);
  return run;
}

function mergeTypefaces(run: RunModel, source: RunModel, { eaFont }: EditRun): void {
  if (fontKey(run.fontFamily) !== fontKey(source.fontFamily)) {
    remove(run, "latinFont", "latinFamily", "fontImplicit");
    if (eaFont === undefined) remove(run, "eaFont", "eaFamily", "eaFontExplicit");
  }
  if (eaFont === undefined) return;
  delete run.eaFamily;
  run.eaFontExplicit = true;
  // A font family that an earlier edit has set is only in the model, and still has to be written.
  run.fontFamilyExplicit = run.fontFamily !== source.fontFamily || source.fontFamilyExplicit === true;
  if (eaFont === null) delete run.eaFont;
  else run.eaFont = eaFont;
}

function mergeBaseline(run: RunModel, { baseline }: EditRun): void {
  if (baseline === undefined || Math.sign(baseline) === Math.sign(run.baseline ?? 0)) return;
  if (baseline === 0) delete run.baseline;
  else run.baseline = baseline;
}

function mergeLink(run: RunModel, { link }: EditRun): void {
  if (link === undefined) return;
  const hyperlink = link ? encodeRunLink(link) : "";
  if (hyperlink === (run.hyperlink ?? "")) return;
  remove(run, "hyperlink", "hyperlinkRId", "hyperlinkAction", "hyperlinkTooltip");
  if (hyperlink) run.hyperlink = hyperlink;
  else if (run.underlineImplicit) remove(run, "underline", "underlineImplicit", "underlineStyle");
}

function remove(run: RunModel, ...fields: Exclude<keyof RunModel, "text">[]): void {
  for (const field of fields) delete run[field];
}

function fontKey(family: string | undefined): string | undefined {
  return family ? (FONT_ALIAS.get(family) ?? family.toLowerCase()) : undefined;
}

/** A colour without alpha and letter case, which an edit doesn't distinguish. */
function rgbOf(color: string | undefined): string | undefined {
  return color?.replace(/^#/, "").slice(0, 6).toUpperCase();
}
