import { expect, onTestFinished, test, vi } from "vitest";
import { BUSY_PING, createIpcTransport, IPC_STREAM_SILENCE_TIMEOUT_MS, type StreamChunk } from "../index.ts";

function openStream() {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const seen: string[] = [];
  let listener: ((chunk: StreamChunk) => void) | undefined;
  let id = "";
  createIpcTransport({
    start({ requestId }) {
      id = requestId;
    },
    cancel: () => seen.push("cancel"),
    onStream(given) {
      listener = given;
      return () => seen.push("unsubscribed");
    },
    getSettings: () => ({}),
    unknownErrorText: () => "unknown",
    timeoutErrorText: () => "silent",
  }).stream(
    { system: "", messages: [], tools: [] },
    {
      onWaiting: () => seen.push("waiting"),
      onDelta: (text) => seen.push(text),
      onToolCall: ({ name }) => seen.push(name),
      onStopReason: (reason) => seen.push(reason),
      onDone: () => seen.push("done"),
      onError: (error) => seen.push(error),
    },
  );
  return { seen, send: (chunk: Partial<StreamChunk>) => listener?.({ requestId: id, type: "delta", ...chunk }) };
}

test("a stream ignores the chunks of others, and those after its end", () => {
  const { seen, send } = openStream();
  send({ requestId: "another", text: "foreign" });
  send({ text: "own" });
  send({ type: "done", stopReason: "max_tokens" });
  send({ type: "error", error: "late" });
  vi.runAllTimers();
  expect(seen).toEqual(["own", "unsubscribed", "max_tokens", "done"]);
});

test("a request is only reported as waiting if the ping says that the provider is busy", () => {
  const { seen, send } = openStream();
  send({ type: "ping" });
  send({ type: "ping", text: BUSY_PING });
  expect(seen).toEqual(["waiting"]);
});

test("a stream without chunks or pings is cancelled", () => {
  const { seen, send } = openStream();
  vi.advanceTimersByTime(IPC_STREAM_SILENCE_TIMEOUT_MS - 1);
  send({ type: "ping" });
  vi.advanceTimersByTime(IPC_STREAM_SILENCE_TIMEOUT_MS - 1);
  expect(seen).toEqual([]);
  vi.advanceTimersByTime(1);
  expect(seen).toEqual(["unsubscribed", "cancel", "silent"]);
});
