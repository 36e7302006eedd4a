import { chmodSync, readFileSync } from "node:fs";
import { delimiter, join } from "node:path";
import { afterEach, describe, expect, it, onTestFinished, vi } from "vitest";
import { DesktopApp } from "../index.ts";
import { eventually, next, useDesktop } from "../testing/test-desktop.ts";
import { hasSessionBus, startSessionBus } from "../testing/test-panel.ts";
import { openExternal, openPath, showItemInFolder } from "./opener.ts";
import { BUS_ITSELF, callBus, connectSessionBus } from "./session-bus.ts";

const { app, folder, file, open, blank } = useDesktop();
const { system } = app;

describe("the system", () => {
  it("keeps text, pictures and typed items on the clipboard", async () => {
    const { clipboard } = system;
    await clipboard.write({ "application/x-marker": Uint8Array.of(0, 255), "text/plain": "文字" });
    const isStillThere = clipboard.watchWritten();
    expect(await isStillThere()).toBe(true);
    expect((await clipboard.types()).sort()).toEqual(["application/x-marker", "text/plain"]);
    expect([...(await clipboard.read("application/x-marker"))!]).toEqual([0, 255]);
    expect(await clipboard.readText()).toBe("文字");
    await expect(clipboard.write({ "image/png": "no picture" })).rejects.toThrow();
    const tooLarge = clipboard.write({ "image/png": new Uint8Array(80 * 2 ** 20) });
    await expect(tooLarge).rejects.toMatchObject({ code: "DESKTOP_INVALID_ARGUMENT" });
    expect(await clipboard.readText()).toBe("文字");

    const page = await app.createOffscreenPage({ size: { width: 40, height: 30 } });
    await page.loadFile(blank);
    await clipboard.write({ "image/png": await page.capture() });
    expect(await isStillThere()).toBe(false);
    expect(Buffer.from((await clipboard.read("image/png"))!).readUInt32BE(16)).toBe(40);
    expect([await clipboard.readText(), await clipboard.read("application/x-marker")]).toEqual(["", undefined]);
  });

  it("tells its locale and displays, and shows a notification", async () => {
    expect(await system.locale()).toMatch(/^[a-z]{2,3}(-\w+)*$/);
    const screen = await system.screen();
    expect(screen.displayMatching({ x: -9000, y: 0, width: 10, height: 10 })).toBe(screen.primaryDisplay);
    expect(screen.primaryDisplay?.workArea.width).toBeGreaterThan(0);

    const onClose = vi.fn();
    const notification = await system.showNotification({ title: "完成", onClose });
    expect(notification.ok).toBe(true);
    if (notification.ok) notification.close();
    await eventually(() => expect(onClose).toHaveBeenCalled());
  });

  it.skipIf(process.env.QUORVEL_TEST_WINDOWS)("tells of a display that comes and goes", async () => {
    const { channel } = (await open()).user.browser;
    const screen = await system.screen();
    const page = channel.child((await channel.send("Target.attachToBrowserTarget")).sessionId);
    const [added, { screenInfo }] = await Promise.all([
      next(screen, "display-added"),
      page.send("Emulation.addScreen", { left: 5000, top: 0, width: 1000, height: 800 }),
    ]);
    expect(screen.displayMatching({ x: 4900, y: 0, width: 500, height: 500 })).toEqual(added);
    const [removed] = await Promise.all([
      next(screen, "display-removed"),
      page.send("Emulation.removeScreen", { screenId: screenInfo.id }),
    ]);
    expect(removed).toEqual(added);
  });
});

describe.runIf(process.platform === "linux")("the system's tools", () => {
  afterEach(() => void vi.unstubAllEnvs());

  function installTool(name: string, script: string) {
    chmodSync(file(`bin/${name}`, `#!/bin/sh\ncd "${folder}"\n${script}`), 0o755);
    vi.stubEnv("PATH", join(folder, "bin") + delimiter + process.env.PATH);
  }
  const anotherRun = () => new DesktopApp({ name: "test", userDataFolder: folder }).system;
  /** On a busy machine, a tool may take longer than the time after which it counts as successful. */
  function waitForTools() {
    vi.useFakeTimers({ toFake: ["setTimeout"] });
    onTestFinished(() => void vi.useRealTimers());
  }

  it("open addresses and files, but nothing that runs code", async () => {
    waitForTools();
    installTool("xdg-open", 'echo "$1" >> opened; [ "$1" != "mailto:nobody" ]');
    const addresses = [
      "https://example.com/?a=$(b)",
      "mailto:nobody",
      "file:///bin/sh",
      "javascript:1",
      "--help",
      "C:/a.exe",
    ];
    const results = [];
    for (const address of addresses) results.push((await system.openExternal(address)).ok);
    expect(results).toEqual([true, false, false, false, false, false]);
    expect([(await system.openPath(blank)).ok, (await system.openPath(`${blank}.missing`)).ok]).toEqual([true, false]);
    expect(readFileSync(join(folder, "opened"), "utf8")).toBe(`${addresses[0]}\n${addresses[1]}\n${blank}\n`);
  });

  it("are found on Windows without PowerShell", async () => {
    waitForTools();
    installTool("explorer.exe", 'echo "$1" >> explored; exit 1');
    installTool("rundll32.exe", 'echo "$*" >> run');
    const path = file("季度, R&D.xlsx", "");
    const opened = [await openPath(path, "win32"), await showItemInFolder(path, "win32")];
    const address = await openExternal("https://example.com/?a=1&b=二", "win32");
    expect([...opened, address].map(({ ok }) => ok)).toEqual([true, true, true]);
    expect(readFileSync(join(folder, "explored"), "utf8")).toBe(`"${path}"\n/select,"${path}"\n`);
    const shown = "url.dll,FileProtocolHandler https://example.com/?a=1&b=%E4%BA%8C\n";
    expect(readFileSync(join(folder, "run"), "utf8")).toBe(shown);
  });

  it("keep the key under which strings are encrypted, and a locked key is never replaced", async () => {
    installTool("secret-tool", "case $1 in store) cat > key;; lookup) cat key;; search) ;; esac");
    const [first, later] = [await anotherRun().stringCipher(), await anotherRun().stringCipher()];
    if (!first.ok || !later.ok) throw new Error("No cipher");
    const bytes = first.encrypt("密钥");
    expect(later.decrypt(bytes)).toBe("密钥");
    expect(() => later.decrypt(bytes.map((byte, at) => (at === 14 ? ~byte : byte)))).toThrow(/cannot be decrypted/);

    const key = readFileSync(join(folder, "key"), "utf8");
    installTool("secret-tool", "case $1 in store) cat > key;; lookup) exit 1;; search) echo item;; esac");
    expect(await anotherRun().stringCipher()).toMatchObject({ ok: false, facility: "string-encryption" });
    expect(readFileSync(join(folder, "key"), "utf8")).toBe(key);
  });

  it("report sleep, and only block it if the system supports this", async () => {
    installTool("gdbus", 'echo "Manager.PrepareForSleep (true,)"; echo "Manager.PrepareForSleep (false,)"');
    await Promise.all([next(system.power, "suspend"), next(system.power, "resume")]);
    installTool("systemd-inhibit", "exit 1");
    expect(await system.power.blockSleep()).toMatchObject({ ok: false, facility: "sleep-blocking" });
    installTool("systemd-inhibit", 'shift 2; "$@"; echo released > inhibitor');
    const blocker = await system.power.blockSleep();
    if (blocker.ok) blocker.stop();
    await eventually(() => expect(readFileSync(join(folder, "inhibitor"), "utf8")).toBe("released\n"));
  });

  it.runIf(hasSessionBus)("hold the screen saver off for as long as sleep is blocked", async () => {
    const address = await startSessionBus();
    vi.stubEnv("DBUS_SESSION_BUS_ADDRESS", address);
    const desktop = (await connectSessionBus(address))!;
    const name = "org.freedesktop.ScreenSaver";
    const Inhibit = vi.fn(() => 1);
    const description = { name, methods: { Inhibit: ["ss", "u"] }, properties: {} } as const;
    desktop.exportInterface({ Inhibit }, "/org/freedesktop/ScreenSaver", description);
    await callBus(desktop, { ...BUS_ITSELF, member: "RequestName", signature: "su", body: [name, 0] });
    const names = () => callBus(desktop, { ...BUS_ITSELF, member: "ListNames" });
    const before = await names();

    installTool("systemd-inhibit", 'shift 2; "$@"');
    const blocker = await system.power.blockSleep();
    await eventually(() => expect(Inhibit).toHaveBeenCalledOnce());
    expect(await names()).not.toEqual(before);
    if (blocker.ok) blocker.stop();
    await eventually(async () => expect(await names()).toEqual(before));
  });
});
