import { z } from "zod";

const compiled = new WeakMap<z.ZodType, z.ZodType>();

/**
 * Whether a value matches a record of the contract. Nothing is copied or changed. A record is compiled when it is first
 * used, so that loading the contract costs a page nothing for the methods it never calls.
 */
export function accepts<Schema extends z.ZodType>(schema: Schema, value: unknown): value is z.output<Schema> {
  let validator = compiled.get(schema);
  if (!validator) {
    validator = z.compile(schema);
    compiled.set(schema, validator);
  }
  try {
    return z.validate(validator, value);
  } catch (error) {
    // Free JSON may be nested more deeply than the stack allows.
    if (error instanceof RangeError) return false;
    throw error;
  }
}
