import { afterEach, expect, test, vi } from "vitest";
import { type Deferred, deferred } from "../../../shared/index.ts";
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
  // What was, what is wanted, the answer, what is shown at once, and what is shown then.
  [false, true, 200, { success: true }, false, true],
  [false, true, 200, { success: true, enabled: false }, false, false],
  [false, true, 200, { success: false }, false, false],
  [true, false, 503, null, false, true],
  [true, false, 0, null, false, true],
  [true, false, 200, null, false, false],
])("a consent that was %s, wanted %s and answered %i %j", async (before, wanted, status, body, atOnce, after) => {
  vi.spyOn(console, "warn").mockImplementation(() => undefined);
  consent.useSetting.setState({ value: before });
  answer(status, body);
  const done = consent.change(wanted);
  expect(consent.useSetting.getState()).toMatchObject({ value: atOnce, isSaving: true });
  await done;
  expect(consent.useSetting.getState()).toMatchObject({ value: after, isSaving: false });
});

test("a choice shows at once, and gives way to what its keeper has", async () => {
  const answers: Deferred<number>[] = [];
  const ask = () => {
    const answer = deferred<number>();
    answers.push(answer);
    return answer.promise;
  };
  const setting = createSetting({ read: ask, write: ask });
  const shown = () => {
    const { value, loadFailed, isSaving } = setting.useSetting.getState();
    return [value, loadFailed && "unknown", isSaving && "saving"].filter(Boolean);
  };
  const [failed, loaded] = [setting.load(), setting.load()];
  answers[0]?.reject(new Error("offline"));
  await failed;
  expect(shown()).toEqual(["unknown"]);
  answers[1]?.resolve(1);
  await loaded;
  expect(shown()).toEqual([1]);

  const late = setting.load();
  const kept = setting.change(2);
  const refused = setting.change(3);
  answers[2]?.resolve(1);
  answers[3]?.resolve(2);
  await Promise.all([late, kept]);
  expect(shown()).toEqual([3, "saving"]);
  answers[4]?.reject(new Error("refused"));
  expect(await refused).toBe(false);
  expect(shown()).toEqual([2]);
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
