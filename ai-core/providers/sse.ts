import { orElse } from "../../shared/index.ts";
import type { JsonObject, JsonValue } from "../messages.ts";
import { asObjects, isJsonObject } from "./foreign-json.ts";
import { ModelError, reasonIn } from "./model-error.ts";

/** Some end their lines with two of these, which only makes another line that is empty. */
const LINE_END = /[\r\n]/;
/** Without a name it is a comment. */
const FIELD = /^\s*(data|event|id|retry)?:/;

export function isEventStream({ headers }: Response): boolean {
  return headers.get("content-type")?.toLowerCase().includes("text/event-stream") ?? false;
}

/** The JSON objects of an answer: one for each data line, or those of an answer that came whole. `heard`: with each piece. */
export async function* sseEvents(response: Response, heard: () => void): AsyncGenerator<JsonObject> {
  if (!isEventStream(response)) {
    yield* wholeAnswer(await response.text());
    return;
  }
  if (!response.body) throw new Error("AI response has no stream body");
  let isStream = false;
  let other = "";
  for await (const line of linesOf(response.body, heard)) {
    isStream ||= FIELD.test(line);
    if (isStream) yield* eventIn(line);
    else other += `${line}\n`;
  }
  // Some proxies say of all that they send that it is a stream, their login page included.
  if (!isStream) yield* wholeAnswer(other);
}

function* wholeAnswer(text: string): Generator<JsonObject> {
  // Some proxies forget to say that it is a stream.
  if (FIELD.test(text)) {
    for (const line of text.split(LINE_END)) yield* eventIn(line);
    return;
  }
  if (!text.trim()) return;
  const whole = orElse<JsonValue | undefined>(() => JSON.parse(text), undefined);
  if (whole === undefined) throw new ModelError(reasonIn(text));
  if (typeof whole !== "object" || whole === null) throw new Error("AI response JSON must be an object or array");
  yield* asObjects([whole].flat());
}

function* eventIn(line: string): Generator<JsonObject> {
  const payload = line.startsWith("data:") ? line.slice("data:".length).trim() : "";
  if (payload === "" || payload === "[DONE]") return;
  const event = orElse<JsonValue | undefined>(() => JSON.parse(payload), undefined);
  if (event === undefined) throw new ModelError(reasonIn(payload));
  if (isJsonObject(event)) yield event;
}

async function* linesOf(body: ReadableStream<Uint8Array>, heard: () => void): AsyncGenerator<string> {
  const reader = body.getReader();
  const decoder = new TextDecoder();
  let unfinished = "";
  try {
    for (let chunk = await reader.read(); !chunk.done; chunk = await reader.read()) {
      heard();
      const lines = decoder.decode(chunk.value, { stream: true }).split(LINE_END);
      lines[0] = unfinished + lines[0];
      unfinished = lines.pop() ?? "";
      yield* lines;
    }
    // The last line may lack its end, and is only a piece where the connection was lost.
    const last = unfinished + decoder.decode();
    if (!last.startsWith("data:") || orElse(() => [...eventIn(last)].length > 0, false)) yield last;
  } finally {
    // A reader that gives up early must not leave the connection open.
    await reader.cancel().catch(() => {});
  }
}
