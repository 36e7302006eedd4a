import { expect, test } from "vitest";
import { readFailureReport } from "./failure-report.ts";
import { applyStartupSnapshot, FIRST_VIEW, type Heard } from "./view.ts";

const step = {
  launchId: "a",
  sequence: 5,
  phase: "RECOVERING_HOST",
  terminal: false,
  message: "正在后台迁移历史数据",
} as const;
const failed = { phase: "FAILED", terminal: true, sequence: 6 } as const;

test.each<[Partial<Heard>, string, string]>([
  [{ sequence: 6, message: "正在启动本地服务..." }, "loading", step.message],
  [{ sequence: 4, message: "迁移 (late)" }, "loading", step.message],
  [{ sequence: 1, launchId: "b", message: "迁移 (anew)" }, "loading", "迁移 (anew)"],
  [{ ...failed, message: "" }, "failure", "启动失败"],
  [{ ...failed, errorCode: "ORLET_PELLIX_NOT_INSTALLED", message: "x" }, "guidance", "x"],
])("after a migration's progress, %j shows %s", (changes, shows, message) => {
  const view = applyStartupSnapshot(FIRST_VIEW, step);
  expect(applyStartupSnapshot(view, { ...step, ...changes })).toMatchObject({ shows, message });
});

test.each([
  ["启动失败", { summary: "启动失败", facts: [], details: "" }],
  [
    "标题\n\n已停止。\n错误码：X\n\n详细信息：\n建议：a\n详细信息：\nb",
    { summary: "已停止。", facts: [["错误码：", "X"]], details: "建议：a\n详细信息：\nb" },
  ],
])("the failure %j is shown completely, except for a repeated heading", (message, report) => {
  expect(readFailureReport(message, "标题")).toEqual(report);
});
