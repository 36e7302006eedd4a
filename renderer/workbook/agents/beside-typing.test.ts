import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { GridRuntime } from "../grid/index.ts";
import { type AgentChange, followTyping } from "./beside-typing.ts";

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal("document", Object.assign(new EventTarget(), { hasFocus: () => true }));
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/** Somebody has just typed this in B2. */
function typing(text: string) {
  const editor = {
    isVisible: () => ({ visible: true }),
    getEditLocation: () => ({ sheetId: "s", row: 1, column: 1 }),
    getUnit: () => ({ getBody: () => ({ dataStream: text }) }),
  };
  const runtime = { univer: { __getInjector: () => ({ get: () => editor }) } };
  const besideTyping = followTyping(runtime as unknown as GridRuntime);
  document.dispatchEvent(new Event("keydown"));
  return besideTyping;
}

const HARMLESS: AgentChange = { takes: () => false, movesCells: false };

test.each<[typed: string, change: Partial<AgentChange>, refusal: string | undefined]>([
  ["half", { movesCells: true }, undefined],
  ["=SUM(B3:", {}, undefined],
  ["=SUM(B3:", { movesCells: true }, "interrupt them"],
  ["half", { takes: () => true }, "replace that cell"],
])("while the person types %s, an agent's change %o is made or refused", async (typed, change, refusal) => {
  const outcome = typing(typed)({ ...HARMLESS, ...change }).catch((error: Error) => error.message);
  await vi.advanceTimersByTimeAsync(5000);
  expect(await outcome).toEqual(refusal && expect.stringContaining(refusal));
});
