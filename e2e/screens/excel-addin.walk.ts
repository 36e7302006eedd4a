/** The Excel add-in in the settings, on a simulated machine with Excel. */
import { windowsWithExcel } from "../../excel-addin/testing/windows-tools.ts";
import { openSettings, resizeWindow, startLauncher } from "../driver/index.ts";
import { addScripts, installInto } from "../launcher/installation.ts";
import { bySettings, type Walk } from "./camera.ts";

export const walk: Walk = async (home, camera) => {
  installInto(home);
  addScripts(home);
  const { searchPath } = windowsWithExcel(home.path("copy"));
  const launcher = await startLauncher(home, { env: { PATH: searchPath, TMPDIR: home.folder } });
  const { page, window } = launcher;
  const open = async () => {
    const settings = await openSettings(page);
    await settings.getByRole("region", { name: "Excel 插件" }).scrollIntoViewIfNeeded();
    return settings;
  };
  const button = (name: string) => page.getByRole("button", { name, exact: true }).last();
  await open();
  await camera.take(launcher, "absent");
  await button("安装").click();
  await page.getByRole("alertdialog").waitFor();
  await camera.take(launcher, "question");
  await button("安装").click();
  await page.getByText("Excel 插件已安装").waitFor();
  await button("打开 Excel").click();
  await page.locator("[aria-busy=true]").waitFor({ state: "hidden" });
  await camera.take(launcher, "ready");
  await button("打开 Excel").click();
  await page.getByRole("alertdialog").waitFor();
  await camera.take(launcher, "restart");
  await button("保存并重启").click();
  await page.getByText("Excel 未能重启").waitFor();
  await camera.take(launcher, "not-restarted");
  await window.keyboard.press("Escape");
  await bySettings(launcher, "dark");
  await resizeWindow(window, 800, 640);
  await open();
  await camera.take(launcher, "dark-small");
};
