import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { parseWorkbook } from "./parse.ts";
import type { XlsxPreviewAnswer, XlsxPreviewRequest } from "./protocol.ts";

const PREVIEW = { mode: "workbook", sheets: [], activeSheet: 0, looks: [] } as const;

/** A worker whose formulas never end. */
class StuckWorker {
  static readonly all: StuckWorker[] = [];
  onmessage: (event: { data: XlsxPreviewAnswer }) => void = () => {};
  isEnded = false;

  constructor() {
    StuckWorker.all.push(this);
  }

  postMessage({ evaluates }: XlsxPreviewRequest): void {
    if (!evaluates) this.onmessage({ data: { type: "preview", preview: PREVIEW } });
  }

  terminate(): void {
    this.isEnded = true;
  }
}

beforeEach(() => {
  StuckWorker.all.length = 0;
  vi.stubGlobal("Worker", StuckWorker);
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

it("ends a worker whose formulas have no end, and shows the workbook without their results", async () => {
  const parsed = parseWorkbook(new ArrayBuffer(8), "a.xlsx", new AbortController().signal);
  await vi.runAllTimersAsync();
  expect(await parsed).toBe(PREVIEW);
  expect(StuckWorker.all.map(({ isEnded }) => isEnded)).toEqual([true, true]);
});

it("ends its worker, and starts no other, once nobody waits for it", async () => {
  const reader = new AbortController();
  const parsed = parseWorkbook(new ArrayBuffer(8), "a.xlsx", reader.signal);
  reader.abort(new Error("closed"));
  await expect(parsed).rejects.toThrow("closed");
  expect(StuckWorker.all.map(({ isEnded }) => isEnded)).toEqual([true]);
});
