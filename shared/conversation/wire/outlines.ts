import { z } from "zod";

const OUTLINE_MAX_LENGTH = 20_000;

/** The outline of a presentation that a reply proposes before the pages are made. */
export const OutlineSchema = z.object({
  /** The text that `outline/` parses. Once it is agreed, this is the person's version. */
  text: z.string().max(OUTLINE_MAX_LENGTH),
  /** The agent has continued with the outline. */
  isAgreed: z.boolean(),
});
export type Outline = z.infer<typeof OutlineSchema>;
