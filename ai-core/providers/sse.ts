import { orElse } from "../../shared/index.ts";
import type { JsonObject, JsonValue } from "../messages.ts";
import { asObjects, isJsonObject } from "./foreign-json.ts";
import { ModelError, reasonIn } from "./model-error.ts";

/** Some servers end their lines with two of these characters, which only adds an empty line. */
const LINE_END = /[\r\n]/;
/** Matches a field. Lines that begin with a colon are comments. */
const FIELD = /^\s*(data|event|id|retry)?:/;

export function isEventStream({ headers }: Response): boolean {
  return headers.get("content-type")?.toLowerCase().includes("text/event-stream") ?? false;
}

interface Listener {
  /** Called for each piece of data. */
  readonly heard: () => void;
  /** Called when the stream has announced its end. */
  readonly ended: () => void;
}

/** Returns the JSON objects of a streamed answer, or a complete answer. */
export async function* sseEvents(response: Response, { heard, ended }: Listener): AsyncGenerator<JsonObject> {
  const events = new EventLines(ended);
  if (!isEventStream(response)) {
    const text = await response.text();
    // Some proxies don't set the content type of streams.
    if (!FIELD.test(text)) return yield* unstreamedEvents(text);
    for (const line of text.split(LINE_END)) yield* events.take(line);
    return events.end();
  }
  if (!response.body) throw new Error("AI response has no stream body");
  let isStream = false;
  let other = "";
  for await (const line of linesOf(response.body, heard)) {
    isStream ||= FIELD.test(line);
    if (isStream) yield* events.take(line);
    else other += `${line}\n`;
  }
  events.end();
  // Some proxies set the content type of streams for everything, even their login page.
  if (!isStream) yield* unstreamedEvents(other);
}

function* unstreamedEvents(text: string): Generator<JsonObject> {
  if (!text.trim()) return;
  const whole = parsed(text);
  if (whole === undefined) throw new ModelError(reasonIn(text));
  if (typeof whole !== "object" || whole === null) throw new Error("AI response JSON must be an object or array");
  yield* asObjects([whole].flat());
}

class EventLines {
  readonly #ended: () => void;
  /** An event may consist of several lines. */
  #begun = "";

  constructor(ended: () => void) {
    this.#ended = ended;
  }

  *take(line: string): Generator<JsonObject> {
    const payload = line.startsWith("data:") ? line.slice("data:".length).trim() : "";
    if (payload === "[DONE]") this.#ended();
    if (payload === "" || payload === "[DONE]") return;
    const event = parsed(this.#begun + payload);
    if (event === undefined && this.#begun && parsed(payload) !== undefined) throw this.#failure;
    this.#begun = event === undefined ? `${this.#begun}${payload}\n` : "";
    if (isJsonObject(event)) yield event;
  }

  /** An incomplete event means that the connection was interrupted. Any other text is a message. */
  end(): void {
    if (this.#begun && !this.#begun.startsWith("{")) throw this.#failure;
  }

  get #failure(): ModelError {
    return new ModelError(reasonIn(this.#begun));
  }
}

function parsed(text: string): JsonValue | undefined {
  return orElse<JsonValue | undefined>(() => JSON.parse(text), undefined);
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
    // The last line may have no line break.
    yield unfinished + decoder.decode();
  } finally {
    // The connection must be closed if the reader stops early.
    await reader.cancel().catch(() => {});
  }
}
