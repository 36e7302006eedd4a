/** Interprets the output of Brellow's tool. */
import { asObject, type JsonValue, publicAiError } from "../../../../ai-core/index.ts";
import type { AiService } from "../service/state.ts";

/** The data of a command's result. Some commands put it into another record. */
export function dataOf(result: JsonValue): JsonValue {
  return asObject(result).data ?? result;
}

export function textOf(value: JsonValue | undefined): string {
  return String(value ?? "");
}

/** Describes a failure of the tool. The original error contains all of the tool's output, and so possibly its key. */
export function toolFailure({ options }: AiService, error: unknown): string {
  return publicAiError(error, [options.brw.apiKey()]);
}
