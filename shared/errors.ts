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

/** What `compute` answers, or `fallback` when it throws. */
export function orElse<Value>(compute: () => Value, fallback: Value): Value {
  try {
    return compute();
  } catch {
    return fallback;
  }
}
