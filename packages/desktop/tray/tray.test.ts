import { readFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, describe, expect, it, vi } from "vitest";
import type { Tray, Unsupported } from "../index.ts";
import { recordingTools } from "../testing/recording-tools.ts";
import { eventually, useDesktop } from "../testing/test-desktop.ts";
import { hasSessionBus, startPanel, startSessionBus } from "../testing/test-panel.ts";

const { app, file } = useDesktop();

function trayOptions() {
  const heard: unknown[] = [];
  const item = (label: string) => ({ label, onClick: () => heard.push(label) });
  const picture =
    '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 1 1"><path fill="#102030" d="M0 0h1v1H0z"/></svg>';
  const options = {
    iconPath: file("icon.svg", picture),
    tooltip: "Example",
    menu: [item("打开"), "separator", item("退出")] as const,
    onClick: () => heard.push("click"),
    onLiveChanged: (isLive: boolean) => heard.push(isLive),
  };
  return { options, heard, item };
}

function expectTray(tray: Tray | Unsupported): asserts tray is Tray {
  expect(tray.ok).toBe(true);
}

describe.runIf(process.platform === "linux")("the tray", () => {
  afterEach(() => void vi.unstubAllEnvs());

  it.runIf(hasSessionBus)(
    "shows its icon and menu on a panel that starts late, and again after its restart",
    async () => {
      const address = await startSessionBus();
      vi.stubEnv("DBUS_SESSION_BUS_ADDRESS", address);
      const { options, heard, item } = trayOptions();
      const tray = await app.system.createTray(options);
      expectTray(tray);
      expect([tray.isLive, tray.showBalloon("a", "b")]).toEqual([false, false]);

      const panel = await startPanel(address);
      await eventually(() => expect(tray.isLive).toBe(true));
      expect(await panel.properties()).toMatch(/int32 32\s+int32 32\s+array of bytes \[\s+ff 10 20 30 ff/);
      expect(await panel.menu()).toEqual(["打开", "separator", "退出"]);
      await panel.click();
      await panel.choose("退出");
      tray.setMenu([item("重启")]);
      await panel.choose("重启");
      panel.stop();
      await eventually(() => expect(tray.isLive).toBe(false));

      const restarted = await startPanel(address);
      await eventually(() => expect(heard).toEqual([true, "click", "退出", "重启", false, true]));
      tray.destroy();
      await eventually(() => expect(restarted.menu()).rejects.toThrow());
    },
  );

  it.each([undefined, "unix:path=/nowhere/bus", "unix:abstract=nowhere", "disabled:"])(
    "isn't available with the bus %s",
    async (bus) => {
      vi.stubEnv("DBUS_SESSION_BUS_ADDRESS", bus);
      expect(await app.system.createTray(trayOptions().options)).toMatchObject({ ok: false, facility: "tray" });
    },
  );

  it("communicates with its process on Windows, and notices its end", async () => {
    const tools = recordingTools();
    tools.install("powershell.exe", "exit 1");
    const { options, heard } = trayOptions();
    expect(await app.system.createTray(options, "win32")).toMatchObject({ ok: false, facility: "tray" });

    app.system.power.once("session-end", () => heard.push("session-end"));
    const take = 'read -r line; printf "%s\\n" "$line" >> orders';
    tools.install(
      "powershell.exe",
      `${take}; ${take}; echo ready; ${take}; echo click; echo 1; echo 2; echo session-end`,
    );
    const tray = await app.system.createTray(options, "win32");
    expectTray(tray);
    expect(tray.showBalloon("标题", "内容")).toBe(true);
    await eventually(() => expect(heard).toEqual([true, "click", "退出", "session-end", false]));
    const lines = readFileSync(join(tools.home, "orders"), "utf8").trim().split("\n");
    const [look, ...orders] = lines.map((line) => JSON.parse(line));
    expect(Buffer.from(look.pixels, "base64").toString("hex", 0, 4)).toBe("302010ff");
    expect(orders).toEqual([{ menu: ["打开", "-", "退出"] }, { balloon: { title: "标题", body: "内容" } }]);
    expect(tray.showBalloon("标题", "内容")).toBe(false);
  });
});
