/** Paragraphs that an op spells out in the document model's own terms, for a new element or a table's cell. */
import { z } from "zod";
import { compact } from "../../../../../shared/index.ts";
import type { ParagraphModel, RunModel } from "../../../../pptx-engine/index.ts";
import { BULLET_KIND, EDIT_PARAGRAPH, EDIT_RUN } from "../edit-paragraphs.ts";

export const BULLET = z
  .object({
    char: z.string(),
    numType: z.string(),
    startAt: z.number(),
    color: z.string(),
    font: z.string(),
    sizePct: z.number(),
  })
  .partial()
  .extend({ type: BULLET_KIND });

/** All of a paragraph but its runs and its bullet. */
export const PARAGRAPH_FORMAT = z
  .object({
    align: EDIT_PARAGRAPH.shape.align,
    level: EDIT_PARAGRAPH.shape.level,
    lineHeight: z.number(),
    lineExact: z.number(),
    spaceBefore: z.number(),
    spaceBeforePct: z.number(),
    spaceAfter: z.number(),
    spaceAfterPct: z.number(),
    marL: z.number(),
    indent: z.number(),
    rtl: z.boolean(),
  })
  .partial();

/** The rarer properties of a run, such as its effects, pass as they were sent. */
export const RUN = EDIT_RUN.loose();

/** An East Asian font, or null for none, is marked as set by an edit, so that it is written beside the run's family. */
export function newRun({ eaFont, ...run }: z.output<typeof RUN>): RunModel {
  return compact(eaFont === undefined ? run : { ...run, eaFont: eaFont ?? undefined, eaFontExplicit: true });
}

export const NEW_PARAGRAPHS: z.ZodType<ParagraphModel[]> = z.array(
  PARAGRAPH_FORMAT.extend({
    runs: z.array(RUN.transform(newRun)),
    bullet: z.union([BULLET, BULLET_KIND.transform((type) => ({ type }))]).optional(),
  }).transform(compact),
);
