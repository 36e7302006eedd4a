import { expect, test } from "vitest";
import { noticed, offerFeatures, sidebarOf, startLauncher } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";

test("a newer version is downloaded and passed to the desktop, and a required one blocks the page until it is installed", async () => {
  const app = await startLauncher(testHome());
  const { page, window } = app;
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  await sidebarOf(page).waitFor();
  expect(await button("有新版本").count()).toBe(0);

  // Stands for the update service in the maker's cloud.
  const service: Record<string, object> = {
    lastversion: { curversion: "0.1.0", lastversion: "99.0", description: "【更新速递】\n新的图表" },
    "download/start": { status: "downloading", totalBytes: 100, receivedBytes: 25 },
    "download/status": { status: "downloading", totalBytes: 100, receivedBytes: 50 },
    "download/install-request": { handoffToken: "t".repeat(43) },
  };
  await offerFeatures(window, "updates");
  for (const [path, json] of Object.entries(service)) {
    await window.route(`**/api/${path}`, (route) => route.fulfill({ json }));
  }
  await page.goto(page.url());
  await button("有新版本").click();
  await page.getByText("新的图表", { exact: true }).waitFor();
  await button("下载更新").click();
  await page.getByRole("progressbar", { name: "正在下载更新" }).waitFor();
  Object.assign(service["download/status"]!, { status: "completed", receivedBytes: 100 });
  await button("重启更新").click();
  // Installing fails here, because only the real backend could name the installer.
  await noticed(page, "未能开始更新，请稍后重试。");
  expect(app.log).toContain("install-ready not ok");
  expect(app.log).not.toContain("t".repeat(43));

  Object.assign(service.lastversion!, { is_need_force_upgrade: true });
  await page.goto(page.url());
  await page.getByRole("dialog", { name: "需要更新" }).press("Escape");
  await button("退出").click();
  expect(await app.program.exited).toBe(0);
});
