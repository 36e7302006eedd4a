import { afterEach, expect, test, vi } from "vitest";
import { setA2UIEnabled, useGenerativeUi } from "./generative-ui.ts";
import { setModelImprovementConsent, useConsent } from "./privacy/consent.ts";
import { SettingsRequestError, saveSelfEvolutionPolicy } from "./privacy/self-evolution.ts";
import { formatDateTime } from "./security/date-time.ts";
import { pagesOf } from "./security/pages.ts";

afterEach(() => void vi.unstubAllGlobals());

function answer(status: number, body: object | null) {
  vi.stubGlobal("fetch", async () => {
    if (status === 0) throw new TypeError("offline");
    return Response.json(body, { status });
  });
}

test.each([
  // What was, what is wanted, the answer, what is shown at once, and what is shown then.
  [false, true, 200, { success: true }, false, true],
  [false, true, 200, { success: true, enabled: false }, false, false],
  [false, true, 200, { success: false }, false, false],
  [true, false, 503, null, false, true],
  [true, false, 0, null, false, true],
  [true, false, 200, null, false, false],
])("a consent that was %s, wanted %s and answered %i %j", async (before, wanted, status, body, atOnce, after) => {
  vi.spyOn(console, "warn").mockImplementation(() => undefined);
  useConsent.setState({ enabled: before });
  answer(status, body);
  const done = setModelImprovementConsent(wanted);
  expect(useConsent.getState()).toEqual({ enabled: atOnce, busy: true });
  await done;
  expect(useConsent.getState()).toEqual({ enabled: after, busy: false });
});

test.each([
  [200, true],
  [500, false],
])("a switch shows its choice at once, and after an answer of %i it is on: %s", async (status, after) => {
  useGenerativeUi.setState({ a2uiEnabled: false });
  answer(status, { success: status === 200 });
  const done = setA2UIEnabled(true);
  expect(useGenerativeUi.getState()).toEqual({ a2uiEnabled: true, a2uiSaving: true });
  await done;
  expect(useGenerativeUi.getState()).toEqual({ a2uiEnabled: after, a2uiSaving: false });
});

test("a refused policy is thrown with what the backend says of it", async () => {
  answer(200, { success: true });
  await saveSelfEvolutionPolicy("off");
  answer(200, {});
  await expect(saveSelfEvolutionPolicy("off")).rejects.toThrow("更新全局自演进策略失败: 200");
  answer(400, { error: "策略已锁定", details: ["admin"] });
  const error = await saveSelfEvolutionPolicy("off").catch((thrown) => thrown);
  expect(error).toBeInstanceOf(SettingsRequestError);
  expect(error).toMatchObject({ message: "策略已锁定", details: ["admin"] });
});

test("times are written in full, and what is none as two dashes", () => {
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
