import { z } from "zod";
import { positiveInteger, text } from "./fields.ts";
import { surfaceHandle } from "./records.ts";

const key = text(128);

/** All of the backend's running tasks, and the surfaces that they use. It is sent whole whenever it changes. */
export const taskUsageSnapshot = z.strictObject({
  /** Of the backend that sends it, which counts its revisions anew. */
  generation: key,
  revision: positiveInteger,
  ready: z.boolean(),
  owners: z
    .array(z.strictObject({ ownerKey: key, threadId: text(200), surface: surfaceHandle.optional() }))
    .max(10_000),
  acquire: key.optional(),
});

export type TaskUsageSnapshot = z.infer<typeof taskUsageSnapshot>;
