import { readFileSync } from "node:fs";
import { expect, onTestFinished, test } from "vitest";
import { ended } from "../../shared/index.ts";
import { type Launcher, sidebarOf, startLauncher, until } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";
import { crashUntilGivenUp, startStandInServices } from "./failing-page.ts";
import { expectRelaunch } from "./relaunch.ts";
import { standInTools } from "./tools.ts";

function recoveryPage({ window }: Launcher, query: string) {
  const isShown = (url: string) => url.includes("/pages/recovery/") && url.endsWith(query);
  return until("the recovery page", () => window.frames().find((frame) => isShown(frame.url())));
}

test("the conversation page comes back from a crash, says so, and can restart the program", async () => {
  const home = testHome();
  const launcher = await startLauncher(home);
  await sidebarOf(launcher.page).waitFor();
  await launcher.crashPage();
  await launcher.logged("phase → RUNNING (trigger=handshake ");
  const revived = await launcher.rejoin();
  await sidebarOf(revived.page).waitFor();
  await ended(revived.invoke({ channel: "window.restart" }));
  expect(await launcher.program.exited).toBe(0);
  await expectRelaunch(home);
});

test("a page that keeps crashing or stays blank ends on the recovery page, which needs no services", async () => {
  const home = testHome();
  const services = await startStandInServices();
  onTestFinished(services.close);
  const env = { ...services.env, ...standInTools(home).env };
  const launcher = await crashUntilGivenUp(await startLauncher(home, { env }));
  services.mood = "dead";
  const page = await recoveryPage(launcher, "attempt=3");
  await page.getByText("页面多次自动恢复未能成功，已停止自动重试（已自动尝试 3 次）").waitFor();
  await page.getByRole("button", { name: "导出诊断信息" }).press("Enter");
  const feedback = await page.getByRole("alert").getByText("诊断文件已保存").innerText();
  const report = JSON.parse(readFileSync(feedback.replace("诊断文件已保存：", ""), "utf8"));
  expect(report).toMatchObject({ recovery: { terminal: true }, recentLogs: expect.stringContaining("recovery") });

  services.mood = "blank";
  // Here and below, the page may be reloaded before the key press is confirmed.
  await ended(page.getByRole("button", { name: "重试加载页面" }).press("Enter"));
  await launcher.logged("blank screen confirmed");
  services.mood = "dead";
  const again = await recoveryPage(launcher, "retryRenderer");
  await again.getByRole("button", { name: "已重试加载", disabled: true }).waitFor();
  await again.getByRole("button", { name: "已导出诊断", disabled: true }).waitFor();

  await ended(again.getByRole("button", { name: "重启应用服务" }).press("Enter"));
  expect(await launcher.program.exited).toBe(0);
  services.mood = "well";
  await expectRelaunch(home);
});
