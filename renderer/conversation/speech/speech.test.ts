import { afterEach, expect, test, vi } from "vitest";
import type { ChatMessage } from "../../../shared/conversation/index.ts";
import { streamTextToSpeech } from "./speech-stream.ts";
import { spokenSentences } from "./spoken-text.ts";
import { findNextUnplayedAudio } from "./voice-autoplay.ts";
import { markLiveStreamed, markPlayed } from "./voice-session.ts";

afterEach(() => void vi.unstubAllGlobals());

async function heard(...pieces: string[]) {
  const body = new ReadableStream({
    start(stream) {
      for (const piece of pieces) stream.enqueue(new TextEncoder().encode(piece));
      stream.close();
    },
  });
  vi.stubGlobal("fetch", async () => new Response(body));
  const events = [];
  for await (const event of streamTextToSpeech({ text: "你好" }, new AbortController().signal)) events.push(event);
  return events;
}

test("sounds are read from the stream, wherever it is divided", async () => {
  const chunk = { type: "chunk", audioBase64: "AAAA", format: "mp3" };
  const frame = `event: sound\ndata: ${JSON.stringify(chunk)}\n\n`;
  expect(await heard(": hello\n\n", frame.slice(0, 30), `${frame.slice(30)}data: {"type":"done"}\n\n${frame}`)).toEqual(
    [chunk, { type: "done" }],
  );
  await expect(heard('data: {"type":"error"}\n\n')).rejects.toThrow("TTS stream error");
  await expect(heard('data: {"type":"error","error":"没有声音"}\n\n')).rejects.toThrow("没有声音");
  vi.stubGlobal("fetch", async () => new Response("busy", { status: 503 }));
  await expect(streamTextToSpeech({ text: "你好" }, new AbortController().signal).next()).rejects.toThrow(
    "TTS stream failed: 503 busy",
  );
});

const REPLY = `## 结论

收入增长 **12%**，见[报表](https://a.com/b?c=1)。All is well. It ended.

- 华东：\`增长\`
- 华北：持平

| 大区 | 完成率 |
|------|:----:|
| 华东 | 3.5% |

\`\`\`js
const x = 1;
\`\`\`
到此为止！`;

test("a reply is read aloud without its Markdown signs", () => {
  expect(spokenSentences(REPLY, true).map((sentence) => sentence.trim())).toEqual([
    "结论",
    "收入增长 12%，见报表。",
    "All is well.",
    "It ended.",
    "华东：增长",
    "华北：持平",
    "大区，完成率",
    "华东，3.5%",
    "到此为止！",
  ]);
});

test("while a reply is written, the text for the voice only gets longer", () => {
  const final = spokenSentences(REPLY, true);
  for (let end = 0; end <= REPLY.length; end++) {
    const sofar = spokenSentences(REPLY.slice(0, end), false);
    expect(
      final.slice(0, sofar.length).map((one) => one.trim()),
      REPLY.slice(0, end),
    ).toEqual(sofar.map((one) => one.trim()));
  }
});

const reply = (id: string, invocationId: string, ...sounds: string[]): ChatMessage => ({
  id,
  type: "assistant",
  timestamp: 0,
  content: `好\n\`\`\`cc_rich\n${JSON.stringify({ v: 1, blocks: sounds.map((url, at) => ({ id: at + 1, kind: "audio", url })) })}\n\`\`\``,
  extra: { stream: { invocationId, seq: 0 } },
});

test("the next sound is the first one that wasn't played yet, also if the reply was read while it was written", () => {
  const messages = [reply("m1", "live", "a.mp3"), reply("m2", "i2", "b.mp3", "c.mp3")];
  markLiveStreamed("live");
  const next = findNextUnplayedAudio(messages);
  expect(next?.url).toBe("b.mp3");
  markPlayed(next?.id ?? "");
  expect(findNextUnplayedAudio(messages)?.url).toBe("c.mp3");
  expect(findNextUnplayedAudio(messages.slice(0, 1))).toBeUndefined();
});
