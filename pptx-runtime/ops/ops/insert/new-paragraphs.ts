/**
 * Reads the paragraphs of a new element or a table's cell. Pages send them with the fields of a text edit, agents with
 * those of the document model, and a paragraph may have both.
 */
import { z } from "zod";
import { compact } from "../../../../shared/index.ts";
import {
  applyParagraphFormat,
  encodeRunLink,
  type ParagraphModel,
  type PPrExplicit,
  type RunModel,
} from "../../../file/index.ts";
import { nullAsAbsent } from "../../fields.ts";
import { NUMBERING_SCHEME, TEXT_INDENT, TEXT_MARGIN, UNDERLINE_STYLE } from "../../ranges.ts";
import { BULLET_KIND, collectParagraphFormatPatches, EDIT_PARAGRAPH, EDIT_RUN } from "../edit-paragraphs.ts";
import { GLOW, SHADOW } from "../effects.ts";

const BULLET = z
  .object({
    char: z.string(),
    numType: NUMBERING_SCHEME,
    startAt: z.number().min(1).max(32767),
    color: z.string(),
    font: z.string(),
    sizePct: z.number(),
  })
  .partial()
  .extend({ type: BULLET_KIND });

const MODEL_FORMAT = z
  .object({
    lineHeight: z.number(),
    lineExact: z.number(),
    spaceBefore: z.number(),
    spaceBeforePct: z.number(),
    spaceAfter: z.number(),
    spaceAfterPct: z.number(),
    marL: TEXT_MARGIN,
    indent: TEXT_INDENT,
    rtl: z.boolean(),
  })
  .partial();

const MAX_POINTS = 4000;

/** The less common properties of a run are kept as they were sent, if the file can hold them. */
const RUN = EDIT_RUN.extend(
  z
    .object({
      letterSpacing: z.number().min(-MAX_POINTS).max(MAX_POINTS),
      kern: z.number().min(0).max(MAX_POINTS),
      cap: z.enum(["none", "small", "all"]),
      underlineStyle: UNDERLINE_STYLE,
      strikeStyle: z.enum(["noStrike", "sngStrike", "dblStrike"]),
      outline: nullAsAbsent(z.object({ color: z.string(), widthEmu: z.number().min(0).max(20116800) })),
      shadow: nullAsAbsent(SHADOW),
      glow: nullAsAbsent(GLOW),
    })
    .partial().shape,
).loose();

export const SENT_PARAGRAPHS = z.array(
  EDIT_PARAGRAPH.extend({
    ...MODEL_FORMAT.shape,
    runs: z.array(RUN),
    bullet: z.union([BULLET, EDIT_PARAGRAPH.shape.bullet]).optional(),
  }),
);

export type SentParagraph = z.output<typeof SENT_PARAGRAPHS>[number];

/** The paragraphs of a new text. Their links still need relationships. */
export const NEW_PARAGRAPHS = SENT_PARAGRAPHS.transform((paragraphs) => paragraphs.map(newParagraph));

/**
 * The fields for each mark that tells which properties a paragraph has itself. If there are two, a paragraph has only
 * one of them.
 */
const PROPERTIES = [
  { mark: "align", fields: ["align"] },
  { mark: "lnSpc", fields: ["lineHeight", "lineExact"] },
  { mark: "spcBef", fields: ["spaceBefore", "spaceBeforePct"] },
  { mark: "spcAft", fields: ["spaceAfter", "spaceAfterPct"] },
  { mark: "marL", fields: ["marL"] },
  { mark: "indent", fields: ["indent"] },
  { mark: "bullet", fields: ["bullet"] },
] as const;

/** Builds a paragraph. Indents that were sent replace those of its bullet. */
function newParagraph(sent: SentParagraph): ParagraphModel {
  const { runs, marL, indent } = sent;
  return { ...withSentFormat({ runs: runs.map(newRun) }, sent), ...compact({ marL, indent }) };
}

/** An East Asian font, or null for none, is marked as set by an edit, so that it is written beside the run's family. */
export function newRun({
  eaFont,
  link,
  stressed: _,
  srcRun: _run,
  srcPara: _para,
  ...run
}: z.output<typeof RUN>): RunModel {
  const eastAsian = eaFont !== undefined && { eaFont: eaFont ?? undefined, eaFontExplicit: true };
  return compact({ ...run, ...eastAsian, ...(link && { hyperlink: encodeRunLink(link) }) });
}

/** A copy of `base` with all formats that were sent for the paragraph, but without its runs. */
export function withSentFormat(base: ParagraphModel, sent: SentParagraph): ParagraphModel {
  const { runs, srcPara: _, bullet, bulletChar, lineSpacingPct, spaceBeforePt, spaceAfterPt, ...format } = sent;
  const stated = compact({ ...format, bullet: typeof bullet === "object" ? bullet : undefined });
  const paragraph = { ...base };
  const marks: PPrExplicit = {};
  for (const { mark, fields } of PROPERTIES) {
    if (!fields.some((field) => field in stated)) continue;
    marks[mark] = true;
    for (const field of fields) delete paragraph[field];
  }
  Object.assign(paragraph, stated, base.pPrExplicit && { pPrExplicit: { ...base.pPrExplicit, ...marks } });

  const bulletKind = typeof bullet === "string" ? bullet : undefined;
  const edit = compact({ runs, bullet: bulletKind, bulletChar, lineSpacingPct, spaceBeforePt, spaceAfterPt });
  for (const { patch } of collectParagraphFormatPatches([edit])) applyParagraphFormat([paragraph], patch);
  return paragraph;
}
