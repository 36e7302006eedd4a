import { isRecord } from "./records.ts";

/** An error that callers tell apart by its `code`; each subclass is one kind with its own set of codes. */
export class CodedError<Code extends string = string> extends Error {
  readonly code: Code;

  constructor(code: Code, message: string, options?: ErrorOptions) {
    super(message, options);
    this.name = new.target.name;
    this.code = code;
  }
}

/** The `code` of anything thrown, the system's own errors (`ENOENT`) included. */
export function errorCode(error: unknown): string | undefined {
  return isRecord(error) && typeof error.code === "string" ? error.code : undefined;
}

export function errorMessage(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}

/** Returns the result of `compute`, or `fallback` if it throws, as for data that can be ignored if it is unreadable. */
export function orElse<Value>(compute: () => Value, fallback: Value): Value {
  try {
    return compute();
  } catch {
    return fallback;
  }
}
