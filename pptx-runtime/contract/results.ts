/** Answers that several methods have in common. Null means that nothing was changed, which isn't an error. */
import { z } from "zod";
import {
  boundedString,
  failureText,
  fileExtension,
  filePath,
  flag,
  label,
  list,
  nonNegativeInteger,
  record,
  sections,
  sizeEmu,
  sourceId,
  sourceIds,
} from "../records/index.ts";
import { renderSlideWireSchemaV1 as slide, renderSlidesWireSchemaV1 as slides } from "./render/slide.ts";

export const renderSlideNullable = slide.nullable();
export const renderSlidesNullable = slides.nullable();
export const slideAndSource = record({ slide, sourceId }).nullable();
export const slideAndSources = record({ slide, sourceIds }).nullable();
export const slideAndNullableSource = record({ slide, sourceId: sourceId.nullable() }).nullable();
export const slidesAndIndex = record({ slides, index: nonNegativeInteger }).nullable();
export const slideSections = record({ slides, sections }).nullable();

export const failure = record({ error: failureText });
export const unsupportedPicture = record({ error: z.literal("unsupported"), ext: fileExtension });
export const operationResult = record({ ok: flag, error: failureText.optional() });

export const openResult = record({
  path: filePath,
  slides,
  size: sizeEmu,
  defaultFont: label.optional(),
  fontsSkipped: list(label, 10_000).optional(),
});

export const saveResponse = z.discriminatedUnion("ok", [
  record({
    ok: z.literal(true),
    path: filePath.optional(),
    /** The revision that was written. */
    sourceRevision: nonNegativeInteger,
    revision: nonNegativeInteger,
    stateId: label,
    dirty: flag,
    /** Whether the save doesn't include the present changes of an agent, which are saved when it has finished. */
    besideAgent: flag.optional(),
    /** Whether the previous file was restored, since autosave had changed it. */
    oldFileRestored: flag.optional(),
    slides: slides.optional(),
  }),
  record({ ok: z.literal(false), error: boundedString(4096).optional() }),
]);

export type OpenResult = z.infer<typeof openResult>;
export type SaveResponse = z.infer<typeof saveResponse>;
