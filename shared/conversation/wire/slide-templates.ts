import { z } from "zod";

/** The types of files from which a template can be made. */
export const SLIDE_TEMPLATE_TYPES = ["pptx", "potx"] as const;

/** A presentation of the person whose style new presentations can have. Threads refer to it as their style. */
export const SlideTemplateSchema = z.object({
  id: z.uuid(),
  name: z.string(),
  addedAt: z.number(),
  /** The template could not be made from the file. */
  hasFailed: z.boolean(),
});
export type SlideTemplate = z.infer<typeof SlideTemplateSchema>;
