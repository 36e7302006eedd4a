import { z } from "zod";

/** A text that isn't empty and has at most `max` UTF-16 code units. */
export const text = (max: number) => z.string().min(1).max(max);

export const positiveInteger = z.int().min(1);

/** Longer messages are cut off. They may contain texts of any length, such as those of errors. */
export const MAX_REASON_LENGTH = 512;

/** A record with this `kind` and only these fields. */
export function ofKind<const Kind extends string, Fields extends z.ZodRawShape>(kind: Kind, fields: Fields) {
  return z.strictObject({ kind: z.literal(kind), ...fields });
}
