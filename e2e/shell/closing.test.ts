import { describe, expect, test } from "vitest";
import { hasSessionBus, startPanel, startSessionBus } from "../../packages/desktop/testing/test-panel.ts";
import { answerDialog, type Launcher, pressClose, sidebarOf, startToSplash } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";
import { expectRelaunch } from "./relaunch.ts";
import { hasWindowManager, startWindowManager } from "./window-manager.ts";

async function startOnDesktop(busAddress: string) {
  const desktop = await startWindowManager();
  const home = testHome();
  const launcher = await startToSplash(home, { env: { ...desktop.env, DBUS_SESSION_BUS_ADDRESS: busAddress } });
  await launcher.ready();
  await sidebarOf(launcher.page).waitFor();
  return { home, launcher, states: desktop.states };
}

/**
 * Waits until the window is visible again. The browser learns of a change of its state later than the window manager.
 */
async function expectBack(launcher: Launcher): Promise<void> {
  await expect
    .poll(() => launcher.invoke({ channel: "window.getState" }))
    .toMatchObject({ data: { isMinimized: false } });
}

describe.runIf(hasWindowManager)("under a window manager", () => {
  test("without a tray, a hidden window stays in the taskbar, and a choice can be remembered", async () => {
    const { launcher, states } = await startOnDesktop("disabled:");
    const { window, program } = launcher;
    const question = window.getByRole("dialog");
    await expect.poll(() => launcher.page.evaluate("document.hasFocus()")).toBe(true);

    await launcher.invoke({ channel: "window.toggleMaximize" });
    await expect.poll(states).toEqual(["MAXIMIZED_VERT"]);
    await expect
      .poll(() => launcher.invoke({ channel: "window.getState" }))
      .toMatchObject({ data: { isMaximized: true } });
    await launcher.invoke({ channel: "window.toggleMaximize" });
    await expect.poll(states).toEqual([]);

    await pressClose(window);
    await question.getByText("关闭窗口时，您希望如何处理？").waitFor();
    await launcher.invoke({ channel: "window.close" });
    await launcher.logged("already open, focusing");
    await answerDialog(window, "取消");
    await question.waitFor({ state: "hidden" });

    await launcher.invoke({ channel: "window.close" });
    await question.waitFor();
    await launcher.invoke({ channel: "closeDialog.submit", payload: { action: "tray", dontAskAgain: false } });
    await expect.poll(states).toEqual(["HIDDEN"]);
    await launcher.logged("[window] minimized");
    program.launchAgain([]);
    await expect.poll(states).toEqual([]);
    await expectBack(launcher);
    await question.waitFor({ state: "hidden" });

    await launcher.invoke({ channel: "window.close" });
    await question.locator(":focus").press("ArrowDown");
    await question.getByLabel("不再提示").press("Space");
    await answerDialog(window, "确定");
    expect(await program.exited).toBe(0);
    expect(launcher.log).toContain("submit action=quit dontAskAgain=true");
  });

  test.runIf(hasSessionBus)(
    "with a tray, it leaves the taskbar for as long as the tray can bring it back",
    async () => {
      const bus = await startSessionBus();
      const panel = await startPanel(bus);
      const { home, launcher, states } = await startOnDesktop(bus);
      await launcher.logged("[tray] icon is shown");
      expect(await panel.menu()).toEqual(["打开 Lumaro", "separator", "重启", "退出"]);

      await launcher.invoke({ channel: "window.minimize" });
      await expect.poll(states).toEqual(["HIDDEN"]);
      await launcher.logged("[window] minimized");
      await panel.choose("打开 Lumaro");
      await expectBack(launcher);

      await launcher.invoke({ channel: "closeAction.set", payload: { value: "minimize" } });
      await launcher.invoke({ channel: "window.close" });
      await expect.poll(states).toEqual(["HIDDEN", "SKIP_TASKBAR"]);
      await launcher.logged("[window] minimized", 2);
      await panel.click();
      await expect.poll(states).toEqual([]);
      await expectBack(launcher);

      await launcher.invoke({ channel: "window.close" });
      await expect.poll(states).toEqual(["HIDDEN", "SKIP_TASKBAR"]);
      panel.stop();
      await expect.poll(states).toEqual(["HIDDEN"]);

      const restarted = await startPanel(bus);
      await expect.poll(() => restarted.items).toHaveLength(1);
      await restarted.choose("重启");
      expect(await launcher.program.exited).toBe(0);
      await expectRelaunch(home);
      await expect.poll(() => restarted.items).toHaveLength(2);
      await restarted.choose("退出");
      await expect.poll(() => home.log.match(/before-quit cleanup complete/g)).toHaveLength(2);
    },
  );
});
