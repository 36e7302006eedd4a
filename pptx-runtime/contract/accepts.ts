import { z } from "zod";
import { getOrCreate } from "../../shared/index.ts";

/** Compiling a record takes as long as some hundred checks, and most are checked only now and then. */
const CHECKS_BEFORE_COMPILING = 500;

const checks = new WeakMap<z.ZodType, { validator: z.ZodType; done: number }>();

/** Whether a value matches a record of the contract. Nothing is copied or changed. */
export function accepts<Schema extends z.ZodType>(schema: Schema, value: unknown): value is z.output<Schema> {
  const check = getOrCreate(checks, schema, () => ({ validator: schema, done: 0 }));
  if (++check.done === CHECKS_BEFORE_COMPILING) check.validator = z.compile(schema);
  try {
    return z.validate(check.validator, value);
  } catch (error) {
    // Free JSON may be nested more deeply than the stack allows.
    if (error instanceof RangeError) return false;
    throw error;
  }
}
