import type { SpeechEvent } from "../../shared/conversation/index.ts";
import { errorMessage } from "../../shared/index.ts";
import { type Handlers, refuse } from "../base/index.ts";
import { findVoiceProgram, sayAloud } from "./system-voices.ts";

/** The maximum length of a piece, which is short enough for the speech to begin soon. */
const PIECE_LENGTH = 160;

/** Divides a text into pieces of whole sentences. Short sentences are combined. */
export function piecesOf(text: string): string[] {
  const sentences = new Intl.Segmenter("zh", { granularity: "sentence" });
  const pieces: string[] = [];
  for (const { segment: sentence } of sentences.segment(text)) {
    const last = pieces.at(-1);
    if (last !== undefined && last.length + sentence.length <= PIECE_LENGTH)
      pieces[pieces.length - 1] = last + sentence;
    else pieces.push(sentence);
  }
  return pieces.filter((piece) => /[\p{L}\p{N}]/u.test(piece));
}

export const SPEECH_ROUTES = {
  async speak(_backend, { body: { text } }) {
    const program = (await findVoiceProgram()) ?? refuse("NOT_AVAILABLE");
    return new Response(speaking(program, text), { headers: { "Content-Type": "text/event-stream" } });
  },
} satisfies Partial<Handlers>;

/** Streams the speech. If the page stops listening, the speech ends as well. */
function speaking(program: string, text: string): ReadableStream<Uint8Array> {
  const run = new AbortController();
  const pieces = piecesOf(text).values();
  const encoder = new TextEncoder();
  return new ReadableStream({
    async pull(page) {
      const tell = (event: SpeechEvent) => page.enqueue(encoder.encode(`data: ${JSON.stringify(event)}\n\n`));
      const { value: piece } = pieces.next();
      if (piece === undefined) {
        tell({ type: "done" });
        return page.close();
      }
      try {
        const sound = await sayAloud(program, piece, run.signal);
        tell({ type: "chunk", audioBase64: sound.toString("base64"), format: "wav" });
      } catch (error) {
        if (run.signal.aborted) return;
        tell({ type: "error", error: errorMessage(error) });
        page.close();
      }
    },
    cancel: () => run.abort(),
  });
}
