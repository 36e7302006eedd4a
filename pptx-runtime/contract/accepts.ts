import { z } from "zod";
import { getOrCreate } from "../../shared/index.ts";

/**
 * The number of checks after which a record is compiled. This takes as long as some hundred checks, and most records
 * are rarely checked.
 */
const CHECKS_BEFORE_COMPILING = 500;

const checks = new WeakMap<z.ZodType, { validator: z.ZodType; done: number }>();

/** Whether a value matches a schema. The value is neither copied nor changed. */
export function accepts<Schema extends z.ZodType>(schema: Schema, value: unknown): value is z.output<Schema> {
  const check = getOrCreate(checks, schema, () => ({ validator: schema, done: 0 }));
  if (++check.done === CHECKS_BEFORE_COMPILING) check.validator = z.compile(schema);
  try {
    return z.validate(check.validator, value);
  } catch (error) {
    // JSON of any depth can be nested too deeply for the stack.
    if (error instanceof RangeError) return false;
    throw error;
  }
}
