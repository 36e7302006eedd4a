import { answerDialog, pressClose, sidebarOf, startLauncher } from "../driver/index.ts";
import { crashUntilGivenUp, startStandInServices } from "../shell/failing-page.ts";
import { standInTools } from "../shell/tools.ts";
import type { Walk } from "./camera.ts";

/** The question when the window is closed, and the recovery page. */
export const walk: Walk = async (home, camera) => {
  const first = await startLauncher(home);
  await sidebarOf(first.page).waitFor();
  await pressClose(first.window);
  await first.window.getByRole("dialog").waitFor();
  await camera.take({ window: first.window, page: first.window.mainFrame() }, "close-question");
  await answerDialog(first.window, "取消");
  await first.quit();

  const services = await startStandInServices();
  try {
    const env = { ...services.env, ...standInTools(home).env };
    const { window, page } = await crashUntilGivenUp(await startLauncher(home, { env }));
    await page.getByText("已自动尝试").waitFor();
    await camera.take({ window, page }, "recovery");
    await page.getByRole("button", { name: "导出诊断信息" }).press("Enter");
    await page.getByText("诊断文件已保存").waitFor();
    await camera.take({ window, page }, "recovery-exported");
  } finally {
    services.close();
  }
};
