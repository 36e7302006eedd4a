import { z } from "zod";

const OUTLINE_MAX_LENGTH = 20_000;

/** What a reply proposes for the pages of a presentation, before it makes them. */
export const OutlineSchema = z.object({
  /** As `outline/` reads it. Once agreed, it is the person's version. */
  text: z.string().max(OUTLINE_MAX_LENGTH),
  /** The agent has gone on with it. */
  isAgreed: z.boolean(),
});
export type Outline = z.infer<typeof OutlineSchema>;
