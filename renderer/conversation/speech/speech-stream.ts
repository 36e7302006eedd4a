import {
  ROUTES,
  routeBody,
  routePath,
  type SpeechEvent,
  SpeechEventSchema,
  type SpeechRequest,
} from "../../../shared/conversation/index.ts";
import { apiFetch } from "../backend-access/index.ts";

const DATA = "data: ";

/** Turns a text into speech, and returns the sounds as they arrive. */
export async function* streamTextToSpeech(request: SpeechRequest, signal: AbortSignal): AsyncGenerator<SpeechEvent> {
  const response = await apiFetch(routePath("speak"), {
    ...routeBody("speak", request),
    method: ROUTES.speak.method,
    signal,
  });
  if (!response.ok) {
    const reason = await response.text().catch(() => "unknown");
    throw new Error(`TTS stream failed: ${response.status} ${reason}`);
  }
  if (!response.body) throw new Error("ReadableStream not available");
  const reader = response.body.pipeThrough(new TextDecoderStream()).getReader();
  try {
    let rest = "";
    for (;;) {
      const { done, value = "" } = await reader.read();
      const frames = (rest + value).split("\n\n");
      rest = frames.pop() ?? "";
      for (const frame of frames) {
        const line = frame.split("\n").find((one) => one.startsWith(DATA));
        if (line === undefined) continue;
        const event = SpeechEventSchema.parse(JSON.parse(line.slice(DATA.length)));
        if (event.type === "error") throw new Error(event.error ?? "TTS stream error");
        yield event;
        if (event.type === "done") return;
      }
      if (done) return;
    }
  } finally {
    await reader.cancel().catch(() => {});
    reader.releaseLock();
  }
}
