import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import { type Deferred, deferred } from "../../../shared/index.ts";
import { allOcrToolsSelected, NO_OCR_TOOLS, selectedOcrTools } from "./ocr-tools.ts";
import { consent } from "./privacy/consent.ts";
import { SettingsRequestError, saveSelfEvolutionPolicy } from "./privacy/self-evolution.ts";
import { formatDateTime } from "./security/date-time.ts";
import { pagesOf } from "./security/pages.ts";
import { createSetting } from "./setting.ts";

afterEach(() => void vi.unstubAllGlobals());

function answer(status: number, body: object | null) {
  vi.stubGlobal("fetch", async () => {
    if (status === 0) throw new TypeError("offline");
    return Response.json(body, { status });
  });
}

test.each([
  // The columns: the old value, the new one, the answer's status and body, and the values that are shown at once and at
  // the end.
  [false, true, 200, { success: true }, false, true],
  [false, true, 200, { success: true, enabled: false }, false, false],
  [false, true, 200, { success: false }, false, false],
  [true, false, 503, null, false, true],
  [true, false, 0, null, false, true],
  [true, false, 200, null, false, false],
])("a consent that was %s, wanted %s and answered %i %j", async (before, wanted, status, body, atOnce, after) => {
  vi.spyOn(console, "warn").mockImplementation(() => undefined);
  answer(200, { enabled: before });
  await consent.load();
  answer(status, body);
  const done = consent.change(wanted);
  expect(consent.useSetting.getState()).toMatchObject({ value: atOnce, isSaving: true });
  await done;
  expect(consent.useSetting.getState()).toMatchObject({ value: after, isSaving: false });
});

/** A setting whose store answers only when the test tells it to. */
function slowSetting() {
  const [reads, writes]: [Deferred<number>[], { value: number; answer: Deferred<number> }[]] = [[], []];
  const setting = createSetting({
    read() {
      const answer = deferred<number>();
      reads.push(answer);
      return answer.promise;
    },
    write(value: number) {
      const answer = deferred<number>();
      writes.push({ value, answer });
      return answer.promise;
    },
  });
  const shown = () => {
    const { value, loadFailed, isSaving } = setting.useSetting.getState();
    return [value, loadFailed && "unknown", isSaving && "saving"].filter(Boolean);
  };
  /** The latest write, which must be that of `value`. */
  async function writeOf(value: number): Promise<Deferred<number>> {
    await expect.poll(() => writes.at(-1)?.value).toBe(value);
    return writes.at(-1)?.answer ?? deferred();
  }
  return { ...setting, reads, writes, shown, writeOf };
}

test("a choice is shown immediately, and then the stored value", async () => {
  const { load, change, reads, shown, writeOf } = slowSetting();
  const [failed, loaded] = [load(), load()];
  reads[0]?.reject(new Error("offline"));
  await failed;
  expect(shown()).toEqual(["unknown"]);
  reads[1]?.resolve(1);
  await loaded;
  expect(shown()).toEqual([1]);

  const late = load();
  const kept = change(2);
  const refused = change(3);
  reads[2]?.resolve(1);
  await late;
  expect(shown()).toEqual([3, "saving"]);
  (await writeOf(3)).reject(new Error("refused"));
  expect(await Promise.all([kept, refused])).toEqual([false, false]);
  expect(shown()).toEqual([1]);
});

test("after several quick choices, the last one is stored, even if earlier ones fail", async () => {
  vi.useFakeTimers({ shouldAdvanceTime: true });
  onTestFinished(() => void vi.useRealTimers());
  const { change, writes, shown, writeOf } = slowSetting();
  const first = change(1);
  const answer = await writeOf(1);
  const [skipped, last] = [change(2), change(3)];
  expect(writes).toHaveLength(1);
  answer.resolve(1);
  expect(await Promise.all([first, skipped])).toEqual([true, false]);
  expect(shown()).toEqual([3, "saving"]);

  const unanswered = await writeOf(3);
  const next = change(4);
  await vi.advanceTimersByTimeAsync(60_000);
  (await writeOf(4)).resolve(4);
  expect(await next).toBe(true);
  unanswered.resolve(3);
  await last;
  expect(shown()).toEqual([4]);
  const failing = change(5);
  (await writeOf(5)).reject(new Error("refused"));
  await failing;
  expect(shown()).toEqual([4]);
});

test("a refused policy throws an error with the backend's message", async () => {
  answer(200, { success: true });
  await saveSelfEvolutionPolicy("off");
  answer(200, {});
  await expect(saveSelfEvolutionPolicy("off")).rejects.toThrow("更新全局自演进策略失败: 200");
  answer(400, { error: "策略已锁定", details: ["admin"] });
  const error = await saveSelfEvolutionPolicy("off").catch((thrown) => thrown);
  expect(error).toBeInstanceOf(SettingsRequestError);
  expect(error).toMatchObject({ message: "策略已锁定", details: ["admin"] });
});

test("times are written in full, and invalid ones as two dashes", () => {
  expect(formatDateTime(new Date(2026, 0, 5, 9, 3, 7).getTime())).toBe("2026-01-05 09:03:07");
  expect(["2026-01-05", Number.NaN, Infinity, 8.64e15 + 1].map(formatDateTime)).toEqual(["--", "--", "--", "--"]);
});

test.each([
  [0, 1, [1]],
  [45, 3, [1, 2, 3, 4, 5]],
  [200, 10, [1, "gap", 9, 10, 11, "gap", 20]],
  [30, 9, [1, 2, 3]],
])("of %i entries, page %i is reached from %j", (count, page, items) => {
  expect(pagesOf(count, 10, page).paginationItems).toEqual(items);
});

test("OCR tools are named in the catalogue's order", () => {
  const both = { "smart-document-recognizer": true, "general-text": true };
  expect(selectedOcrTools(both)).toEqual(["general-text", "smart-document-recognizer"]);
  expect([both, { ...NO_OCR_TOOLS, "general-text": true }].map(allOcrToolsSelected)).toEqual([true, false]);
});
