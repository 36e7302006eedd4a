import { z } from "zod";

const key = z.string().min(1).max(128);

/** Which surfaces the backend's running tasks use. The server only hands it on. */
export const taskUsageSnapshot = z.strictObject({
  generation: key,
  revision: z.int().positive(),
  ready: z.boolean(),
  owners: z
    .array(
      z.strictObject({
        ownerKey: key,
        threadId: z.string().min(1).max(200),
        surface: z.strictObject({ surfaceId: key, surfaceEpoch: z.int().positive() }).optional(),
      }),
    )
    .max(10_000),
  acquire: key.optional(),
});

export type TaskUsageSnapshot = z.infer<typeof taskUsageSnapshot>;
