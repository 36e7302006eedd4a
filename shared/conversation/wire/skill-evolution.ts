/** In an edition with `skillEvolution`, the cloud evaluates how skills are used, and suggests better instructions. */
import { z } from "zod";

/** A suggested change of a skill, which the person accepts or refuses. */
export const SkillSuggestionSchema = z.object({
  skillName: z.string(),
  /** The changes, each described in a sentence. */
  changes: z.array(z.string()),
});
export type SkillSuggestion = z.infer<typeof SkillSuggestionSchema>;

export const SkillVersionSchema = z.object({
  version: z.string(),
  publishedAt: z.number(),
  changes: z.array(z.string()),
});
export type SkillVersion = z.infer<typeof SkillVersionSchema>;
