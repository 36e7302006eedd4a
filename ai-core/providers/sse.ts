import type { JsonObject, JsonValue } from "../messages.ts";
import { asObjects, isJsonObject } from "./foreign-json.ts";

/** The JSON objects of an answer: one for each data line, or those of an answer that came whole after all. */
export async function* sseEvents(response: Response): AsyncGenerator<JsonObject> {
  if (!response.headers.get("content-type")?.toLowerCase().includes("text/event-stream")) {
    const whole: JsonValue = await response.json();
    if (typeof whole !== "object" || whole === null) throw new Error("AI response JSON must be an object or array");
    yield* asObjects([whole].flat());
    return;
  }
  if (!response.body) throw new Error("AI response has no stream body");
  for await (const line of wholeLines(response.body)) {
    const payload = line.startsWith("data:") ? line.slice("data:".length).trim() : "";
    if (payload === "" || payload === "[DONE]") continue;
    const event: JsonValue = JSON.parse(payload);
    if (isJsonObject(event)) yield event;
  }
}

async function* wholeLines(body: ReadableStream<Uint8Array>): AsyncGenerator<string> {
  const reader = body.getReader();
  const decoder = new TextDecoder();
  let unfinished = "";
  try {
    for (let chunk = await reader.read(); !chunk.done; chunk = await reader.read()) {
      const lines = decoder.decode(chunk.value, { stream: true }).split("\n");
      lines[0] = unfinished + lines[0];
      unfinished = lines.pop() ?? "";
      yield* lines;
    }
  } finally {
    // A reader that gives up early must not leave the connection open.
    await reader.cancel().catch(() => {});
  }
}
