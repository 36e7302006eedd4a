import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { parseWorkbook } from "./parse.ts";
import type { XlsxFile, XlsxPreviewAnswer } from "./protocol.ts";

const PREVIEW = { mode: "workbook", sheets: [], activeSheet: 0, looks: [] } as const;

/** A worker whose formulas never end. */
class StuckWorker {
  static readonly all: StuckWorker[] = [];
  onmessage: (event: { data: XlsxPreviewAnswer }) => void = () => {};
  isEnded = false;

  constructor() {
    StuckWorker.all.push(this);
  }

  postMessage({ evaluates }: XlsxFile): void {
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

it("stops a worker whose formulas take too long, and shows the workbook without their results", async () => {
  const parsed = parseWorkbook(Promise.resolve(new ArrayBuffer(8)), "a.xlsx", new AbortController().signal);
  await vi.advanceTimersByTimeAsync(30_000);
  expect(await parsed).toBe(PREVIEW);
  expect(StuckWorker.all.map(({ isEnded }) => isEnded)).toEqual([true, true]);
});

it("has a worker ready for the next file, and ends it if none comes", async () => {
  const parse = async () => {
    const parsed = parseWorkbook(Promise.resolve(new ArrayBuffer(8)), "a.xlsx", new AbortController().signal);
    await vi.advanceTimersByTimeAsync(31_000);
    await parsed;
  };
  await parse();
  expect(StuckWorker.all.map(({ isEnded }) => isEnded)).toEqual([true, true, false]);
  await parse();
  expect(StuckWorker.all.map(({ isEnded }) => isEnded)).toEqual([true, true, true, true, false]);
  await vi.runAllTimersAsync();
  expect(StuckWorker.all.every(({ isEnded }) => isEnded)).toBe(true);
});

it("stops its worker and starts no other when the preview is closed", async () => {
  const reader = new AbortController();
  const parsed = parseWorkbook(Promise.resolve(new ArrayBuffer(8)), "a.xlsx", reader.signal);
  reader.abort(new Error("closed"));
  await expect(parsed).rejects.toThrow("closed");
  expect(StuckWorker.all.map(({ isEnded }) => isEnded)).toEqual([true]);
});
