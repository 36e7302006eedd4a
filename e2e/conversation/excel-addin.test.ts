import { expect, test } from "vitest";
import { answerOf, windowsWithExcel } from "../../excel-addin/testing/windows-tools.ts";
import { noticed, openSettings, startLauncher, startToSplash } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";
import { addScripts, installInto } from "../launcher/installation.ts";
import { CAN_LIST_PROCESSES, processesOf } from "../launcher/processes.ts";

const onLinux = test.runIf(CAN_LIST_PROCESSES);

function homeWithExcel() {
  const home = testHome();
  installInto(home);
  addScripts(home);
  const excel = windowsWithExcel(home.path("copy"));
  return { home, excel, env: { PATH: excel.searchPath, TMPDIR: home.folder } };
}

onLinux("a person installs the Excel add-in, and has Excel started again with it", async () => {
  const { home, excel, env } = homeWithExcel();
  const { page } = await startLauncher(home, { env });
  const settings = await openSettings(page);
  const addin = settings.getByRole("region", { name: "Excel 插件" });
  const press = async (name: string) => {
    await addin.locator("[aria-busy=true]").waitFor({ state: "hidden" });
    await addin.getByRole("button", { name }).click();
  };
  const confirm = (name: string) => page.getByRole("alertdialog").getByRole("button", { name }).click();
  await press("安装");
  await confirm("安装");
  await press("打开 Excel");
  await expect.poll(() => excel.calls().map(({ kind }) => kind)).toEqual(["launch"]);

  excel.answer({ save: [answerOf.save("partial")] });
  await press("打开 Excel");
  await confirm("保存并重启");
  await noticed(page, "有工作簿未能保存或打开");
  expect(excel.calls().map(({ kind }) => kind)).toEqual(["launch", "collect", "save"]);
  excel.answer({ save: [answerOf.save("complete", "C:\\季度.xls")], close: [answerOf.close(0)] });
  await press("打开 Excel");
  await confirm("保存并重启");
  await expect.poll(() => excel.calls().at(-1)).toMatchObject({ kind: "launch", reopen: "C:\\季度.xls" });
  await press("移除");
  await addin.getByRole("button", { name: "安装" }).waitFor();
});

onLinux("an installer's start only makes the add-in known", async () => {
  const { home, env } = homeWithExcel();
  const args = ["--configure-excel-addin", "--exit-after-configure"];
  const app = await startToSplash(home, { args, env });
  expect(await app.program.exited).toBe(0);
  expect(app.log).toContain("installer-triggered configuration succeeded (status: ready)");
  expect(app.log).not.toContain("frontend ready");
  await expect.poll(() => processesOf(home)).toEqual([]);
});
