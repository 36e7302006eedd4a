/** The paragraphs sent for a cell. They may be put in a text edit's terms, in the document model's, or in both. */
import { z } from "zod";
import { compact } from "../../../../../shared/index.ts";
import { applyParagraphFormat, type ParagraphModel, type PPrExplicit } from "../../../../pptx-engine/index.ts";
import { applyEditParagraphs, collectParagraphFormatPatches, EDIT_PARAGRAPH } from "../edit-paragraphs.ts";
import { BULLET, newRun, PARAGRAPH_FORMAT, RUN } from "../insert/new-paragraphs.ts";

export const CELL_PARAGRAPHS = z.array(
  EDIT_PARAGRAPH.extend({
    ...PARAGRAPH_FORMAT.shape,
    runs: z.array(RUN),
    bullet: z.union([BULLET, EDIT_PARAGRAPH.shape.bullet]).optional(),
  }),
);

type CellParagraph = z.output<typeof CELL_PARAGRAPHS>[number];

/** The mark that says a paragraph states a field itself, and so has it written. */
const EXPLICIT_MARKS = [
  ["align", "align"],
  ["lineHeight", "lnSpc"],
  ["lineExact", "lnSpc"],
  ["spaceBefore", "spcBef"],
  ["spaceBeforePct", "spcBef"],
  ["spaceAfter", "spcAft"],
  ["spaceAfterPct", "spcAft"],
  ["bullet", "bullet"],
  ["marL", "marL"],
  ["indent", "indent"],
] as const;

export function cellParagraphs(current: readonly ParagraphModel[], sent: readonly CellParagraph[]): ParagraphModel[] {
  return sent.map((paragraph, position) => cellParagraph(current, paragraph, position));
}

function cellParagraph(current: readonly ParagraphModel[], sent: CellParagraph, position: number): ParagraphModel {
  const { srcPara = position, runs, bullet, bulletChar, lineSpacingPct, spaceBeforePt, spaceAfterPt, ...format } = sent;
  const bulletEdit = typeof bullet === "string" ? { bullet, bulletChar } : {};
  const { align, level } = format;
  const edited = compact({ srcPara, runs, align, level, ...bulletEdit, lineSpacingPct, spaceBeforePt, spaceAfterPt });

  const [continued] = continuesText(sent) ? applyEditParagraphs(current, [edited]) : [];
  const paragraph: ParagraphModel = { ...(continued ?? { runs: runs.map(newRun) }), ...compact(format) };
  if (typeof bullet === "object") paragraph.bullet = bullet;
  if (paragraph.pPrExplicit) paragraph.pPrExplicit = { ...paragraph.pPrExplicit, ...explicitMarks(sent) };
  for (const { patch } of collectParagraphFormatPatches([edited])) applyParagraphFormat([paragraph], patch);
  return paragraph;
}

/** Otherwise the paragraph is new, and takes the cell's old format only where it states none. */
function continuesText({ srcPara, runs }: CellParagraph): boolean {
  return srcPara !== undefined || runs.some(({ srcRun, link }) => srcRun !== undefined || link !== undefined);
}

function explicitMarks(sent: CellParagraph): PPrExplicit {
  return Object.fromEntries(
    EXPLICIT_MARKS.flatMap(([field, mark]) => (sent[field] === undefined ? [] : [[mark, true]])),
  );
}
