import { expect, test, vi } from "vitest";
import { deferred } from "../../../shared/index.ts";
import { startDictation, stopDictation } from "./dictation.ts";

test("the microphone only starts once, even if it was switched several times during the system's question, and writes into its own draft", async () => {
  const permission = deferred();
  const calls: [string, unknown][] = [];
  vi.stubGlobal("quorvelDesktop", {
    async invoke({ channel, payload }: { channel: string; payload: { sessionId: string } }) {
      if (channel === "microphone.requestAccess") await permission.promise;
      else calls.push([channel, payload.sessionId]);
      return { ok: true, data: { granted: true, supported: true } };
    },
    subscribe: () => () => {},
  });
  vi.stubGlobal("navigator", { mediaDevices: { getUserMedia: async () => ({ getTracks: () => [] }) } });
  class Sound {
    createAnalyser = () => ({ fftSize: 1, getFloatTimeDomainData() {} });
    createMediaStreamSource = () => ({ connect() {} });
    async close() {}
  }
  vi.stubGlobal("AudioContext", Sound);

  const first = startDictation("a", () => {});
  stopDictation("a");
  const second = startDictation("a", () => {});
  permission.resolve();
  await Promise.all([first, second]);
  stopDictation("b");
  expect(calls).toEqual([["speech.start", expect.any(String)]]);
  stopDictation("a");
  expect(calls).toEqual([calls[0], ["speech.stop", calls[0]?.[1]]]);
  vi.unstubAllGlobals();
});
