import { z } from "zod";

/** Not empty, and at most so many UTF-16 code units long. */
export const text = (max: number) => z.string().min(1).max(max);

export const positiveInteger = z.int().min(1);

/** Of a message that is made from what failed or is under way, and so may be of any length. */
export const MAX_REASON_LENGTH = 512;

/** A record that has its `kind` and these fields, and no others. */
export function ofKind<const Kind extends string, Fields extends z.ZodRawShape>(kind: Kind, fields: Fields) {
  return z.strictObject({ kind: z.literal(kind), ...fields });
}
