import { execFileSync, spawn, spawnSync } from "node:child_process";
import { afterAll, describe, expect, it, onTestFinished, vi } from "vitest";
import { DesktopApp } from "../index.ts";
import { eventually, openBridge, useDesktop } from "../testing/test-desktop.ts";
import { hasVirtualDisplay, startVirtualDisplay } from "../testing/virtual-display.ts";

/** The bounds of a window that extends beyond the right edge of the display. */
const LEFT_AT = { x: 120, y: 80, width: 1500, height: 700 };

describe.runIf(hasVirtualDisplay)("on a display", () => {
  let stopDisplay = async (): Promise<unknown> => undefined;
  afterAll(() => stopDisplay());
  const { app, file, open, blank } = useDesktop(async () => {
    stopDisplay = await startVirtualDisplay();
    return { headless: false, firstBounds: LEFT_AT };
  });

  it("a window appears at its last position, and not first at the browser's own one", async () => {
    const window = await app.createWindow();
    expect(window.bounds).toEqual(LEFT_AT);
    window.destroy();
  });

  it("a window that the browser has opened in its own size doesn't jump, but is cut to the display", async () => {
    const { window } = await open({ bounds: { width: 1500, height: 700 } });
    await eventually(() => expect(window.bounds).toEqual({ ...LEFT_AT, width: 1448 }));
  });

  it("a window has no browser controls and refuses to close, and a PDF comes from a second browser", async () => {
    const { window, user } = await open({ bridge: openBridge([], ["here"]) });
    await window.page.loadFile(blank);
    expect(await user.inShell('matchMedia("(display-mode: standalone)").matches')).toBe(true);
    expect((await app.system.screen()).displayMatching(window.bounds)?.bounds).toMatchObject({
      width: 1600,
      height: 1000,
    });

    await eventually(() => expect(window.page.isFocused).toBe(true));

    let refused = false;
    window.on("close", (event) => {
      refused = true;
      event.preventDefault();
    });
    user.pressClose();
    await eventually(() => expect(refused).toBe(true));
    expect(await window.page.evaluate("bridge.startArguments")).toEqual(["here"]);

    const page = await app.createOffscreenPage();
    await page.loadFile(blank);
    expect(Buffer.from(await page.printToPdf()).toString("latin1", 0, 5)).toBe("%PDF-");
    expect(window.isDestroyed).toBe(false);
  });

  it("a window opens in the middle of the display, and no larger than fits", async () => {
    const { window } = await open({ bounds: { width: 4000, height: 600 } });
    await eventually(() => expect(window.bounds).toEqual({ x: 32, y: 200, width: 1536, height: 600 }));
  });

  it("files are opened by the system's own dialog, and by the program's where the browser shows none", async () => {
    vi.stubEnv("DBUS_SESSION_BUS_ADDRESS", "unix:path=/a/session");
    onTestFinished(() => void vi.unstubAllEnvs());
    const { window, user } = await open();
    const paths = [file("报告 一.pdf", "1"), file("b.pdf", "2")];
    const filters = [{ name: "PDF", extensions: ["pdf"] }];
    await user.answerSystemPicker(paths);
    expect(await app.dialogs.showOpenDialog({ choose: "files", filters }, window)).toEqual(paths);

    await user.answerSystemPicker([]);
    let picked: Promise<string[]> | undefined;
    await eventually(async () => {
      // A busy browser can take so long that the dialog counts as cancelled, so it is requested again.
      picked ??= app.dialogs.showOpenDialog({ filters }, window).finally(() => (picked = undefined));
      expect(await user.inShell('document.querySelector("dialog[open] h1")?.textContent')).toBe("打开");
    });
    const cancelled = picked;
    await user.press("Escape");
    expect(await cancelled).toEqual([]);
  });

  it("if another browser still uses the profile, the start fails, and this isn't reported as a policy", async () => {
    const next = new DesktopApp({ name: "test", userDataFolder: app.paths.userData, endProcess: () => {} });
    await expect(next.start()).rejects.toMatchObject({ code: "DESKTOP_BROWSER_FAILED" });
    await next.exit();
  });
});

const hasWindowManager = hasVirtualDisplay && ["openbox", "xprop"].every((tool) => !spawnSync(tool, ["-help"]).error);

describe.runIf(hasWindowManager)("with a window manager", () => {
  let stopDisplay = async (): Promise<unknown> => undefined;
  afterAll(() => stopDisplay());
  const { open } = useDesktop(async () => {
    const stopServer = await startVirtualDisplay();
    const manager = spawn("openbox", ["--sm-disable"], { stdio: "ignore" });
    stopDisplay = () => {
      manager.kill();
      return stopServer();
    };
    return { headless: false };
  });
  const xprop = (...args: string[]) => execFileSync("xprop", args, { encoding: "utf8" });

  it("a window that asks for it stands above the others, and only for a moment", async () => {
    const { window } = await open({ title: "Raised" });
    const id = await eventually(() => {
      const ids = xprop("-root", "_NET_CLIENT_LIST").match(/0x\w+/g) ?? [];
      const found = ids.find((id) => xprop("-id", id, "_NET_WM_NAME").includes('"Raised"'));
      expect(found).toBeDefined();
      return found ?? "";
    });
    // This tool tells the state at first, and then each change, which would be over before another one could look.
    const watch = spawn("xprop", ["-spy", "-id", id, "_NET_WM_STATE"]);
    onTestFinished(() => void watch.kill());
    const states: string[] = [];
    watch.stdout.on("data", (lines) => states.push(...String(lines).trim().split("\n")));
    await eventually(() => expect(states).toHaveLength(1));
    expect(await window.raise()).toEqual({ ok: true });
    await eventually(() => expect(states.filter((state) => state.includes("ABOVE"))).not.toEqual([]));
    await eventually(() => expect(states.at(-1)).not.toContain("ABOVE"));
  });
});
