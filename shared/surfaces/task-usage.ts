import { z } from "zod";
import { positiveInteger, text } from "./fields.ts";
import { surfaceHandle } from "./records.ts";

const key = text(128);

/** The backend's running tasks and the surfaces that they use. The whole list is sent whenever it changes. */
export const taskUsageSnapshot = z.strictObject({
  /** Identifies a run of the backend. Each run counts its revisions from the beginning. */
  generation: key,
  revision: positiveInteger,
  ready: z.boolean(),
  owners: z
    .array(z.strictObject({ ownerKey: key, threadId: text(200), surface: surfaceHandle.optional() }))
    .max(10_000),
  acquire: key.optional(),
});

export type TaskUsageSnapshot = z.infer<typeof taskUsageSnapshot>;
