/** The host's question about a newer copy of a workbook, which the view shows. */
import { z } from "zod";
import { uuid } from "../values.ts";

export const recoveryPromptSchema = z.looseObject({
  promptId: uuid,
  kind: z.literal("save-conflict").optional(),
  title: z.string(),
  body: z.string(),
  restoreLabel: z.string(),
  discardLabel: z.string(),
  /**
   * The name of a copy to be saved, if either answer would lose somebody's work. This is then offered first. If the
   * person chooses it, the view saves the copy and gives neither answer.
   */
  copyLabel: z.string().optional(),
  fileName: z.string(),
  savedAtMs: z.number(),
});
export type RecoveryPrompt = z.infer<typeof recoveryPromptSchema>;

/** `restore` is null if the person chose neither. */
export const recoveryPromptReplySchema = z.strictObject({ promptId: uuid, restore: z.boolean().nullable() });
export type RecoveryPromptReply = z.infer<typeof recoveryPromptReplySchema>;
