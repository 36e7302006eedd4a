/** Reads data from foreign sources, in which any field may be missing or have another type. */
import { isRecord } from "../../shared/index.ts";
import type { AgentToolCall, JsonObject, JsonValue } from "../messages.ts";

type Field = JsonValue | undefined;

const RAW_INPUT_SHOWN = 500;

export function isJsonObject(value: Field): value is JsonObject {
  return isRecord(value);
}

export function asObject(value: Field): JsonObject {
  return isJsonObject(value) ? value : {};
}

export function asObjects(value: Field): JsonObject[] {
  return Array.isArray(value) ? value.filter(isJsonObject) : [];
}

export function asText(value: Field): string {
  return typeof value === "string" ? value : "";
}

export function asCount(value: Field): number {
  return typeof value === "number" ? value : 0;
}

export function parseToolInput(text: string): Pick<AgentToolCall, "input" | "inputError"> {
  try {
    const value: JsonValue = text.trim() === "" ? {} : JSON.parse(text);
    // Some servers encode the arguments twice.
    return typeof value === "string" ? parseToolInput(value) : { input: asObject(value) };
  } catch (error) {
    return { input: {}, inputError: `${error}; raw: ${text.slice(0, RAW_INPUT_SHOWN)}` };
  }
}
