/** A request to translate slides. It travels from the slides editor through the conversation page to the backend. */
import { z } from "zod";

export const translationRequestSchema = z
  .strictObject({
    scope: z.enum(["current", "selected", "deck"]),
    targetLanguage: z
      .string()
      .max(100)
      .refine((text) => text.trim() !== ""),
    slideIds: z.array(z.string().min(1).max(256)).min(1).max(10_000),
    userRequirements: z.string().max(10_000).optional(),
  })
  .refine(({ scope, slideIds }) => scope !== "current" || slideIds.length === 1)
  .refine(({ scope, slideIds }) => scope !== "selected" || new Set(slideIds).size >= 2);

export type PptxTranslationRequest = z.infer<typeof translationRequestSchema>;

export function isPptxTranslationRequest(value: unknown): value is PptxTranslationRequest {
  return translationRequestSchema.safeParse(value).success;
}
