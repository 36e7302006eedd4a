import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { type Cookie, DesktopApp, type NotificationOptions } from "@quorvel/desktop";
import { describe, expect, it, vi } from "vitest";
import { unsupported } from "../../packages/desktop/base/unsupported.ts";
import { recordingTools } from "../../packages/desktop/testing/recording-tools.ts";
import { describeInstallation, FontScale, Preferences } from "../base/index.ts";
import { MainWindow } from "../window/index.ts";
import { AutoStart } from "./auto-start.ts";
import { CloseAction } from "./close-action.ts";
import { saveDownloadFile } from "./downloads.ts";
import { Notifications } from "./notifications.ts";
import { getCandidatePaths } from "./pyxant.ts";
import { SleepBlocking } from "./sleep-blocking.ts";
import { NativeSpeech } from "./speech.ts";
import { getSsoCookieHeader } from "./sso-cookie.ts";
import { ensureStartMenuShortcut, repairTrayNotifyCacheOnce } from "./windows-repairs.ts";

/** A program whose browser hasn't been started. */
function shellOn(system: NodeJS.Platform) {
  const tools = recordingTools();
  const app = new DesktopApp({ name: "Lumaro", userDataFolder: tools.home });
  const preferences = new Preferences(tools.home);
  const installation = { ...describeInstallation(), system, launchCommand: ["/bin/node", "/app/entry.js"] };
  const parts = { app, installation, preferences, fontScale: new FontScale(app, preferences) };
  const host = { ...parts, mainWindow: new MainWindow(parts), requestRestart() {} };
  return { tools, host, preferences };
}

describe.skipIf(process.platform === "win32")("the shell", () => {
  it.each([
    [{ threadId: "t1", action: "evolution-changelog" }, [{ type: "evolution-changelog", skillName: "" }]],
    [{ threadId: "t1" }, [{ type: "thread-activation", threadId: "t1" }]],
    [{}, []],
  ] as const)("opens the right page after a click on the notification %j", async (options, events) => {
    const { host } = shellOn("linux");
    const send = vi.spyOn(host.mainWindow, "send");
    vi.spyOn(host.app.system, "showNotification").mockImplementation(async ({ onClick }: NotificationOptions) => {
      onClick?.();
      return { ok: true, close() {} };
    });
    await new Notifications(host, { showBalloon: () => false }).showDesktopNotification(options);
    expect(send.mock.calls.flat()).toEqual(events);
  });

  it("shows only final failures if notifications are muted, as a balloon if necessary", async () => {
    const { host } = shellOn("win32");
    vi.spyOn(host.app.system, "showNotification").mockResolvedValue(unsupported("notifications"));
    const showBalloon = vi.fn(() => true);
    const notifications = new Notifications(host, { showBalloon });
    notifications.setDesktopPetNotificationGuard(() => true);
    expect(await notifications.showDesktopNotification({ title: "a", force: true })).toBe(false);
    expect(await notifications.showDesktopNotification({ title: "b", terminal: true })).toBe(true);
    expect(showBalloon.mock.calls).toEqual([["b", ""]]);
  });

  it("shows the hint about the tray until people have seen it once", () => {
    const { host, preferences } = shellOn("win32");
    const showHint = vi.fn(() => true).mockReturnValueOnce(false);
    preferences.write("close-action", "tray");
    const action = new CloseAction(host, showHint);
    for (let closes = 0; closes < 3; closes++) action.decide();
    expect(showHint).toHaveBeenCalledTimes(2);
  });

  it("quits on macOS instead of hiding the window, since there is no tray", () => {
    const { host, preferences } = shellOn("darwin");
    preferences.write("close-action", "tray");
    const quit = vi.spyOn(host.app, "quit").mockResolvedValue(undefined as never);
    new CloseAction(host, () => false).decide();
    expect(quit).toHaveBeenCalledOnce();
  });

  it("has a single sleep blocker, which follows the last request, and is restored after a cancelled quit", async () => {
    const { host, tools } = shellOn("linux");
    for (const tool of ["gdbus", "caffeinate"]) tools.install(tool, "echo held; read _");
    tools.install("systemd-inhibit", "echo held; read _");
    const started = vi.spyOn(host.app.system.power, "blockSleep");
    const [run, nextRun] = [new SleepBlocking(host), new SleepBlocking(host)];
    await Promise.all([run.enablePreventSleep(), run.enablePreventSleep(), run.disablePreventSleep()]);
    await nextRun.restorePreventSleepFromPrefs();
    expect([started.mock.calls.length, run.isPreventSleepEnabled(), nextRun.isPreventSleepEnabled()]).toEqual([
      1,
      false,
      false,
    ]);
    await run.enablePreventSleep();
    run.stopPreventSleepForShutdown();
    await nextRun.restorePreventSleepFromPrefs();
    expect(nextRun.isPreventSleepEnabled()).toBe(true);
    // Another part of the program has ended it.
    host.app.system.dispose();
    await expect.poll(() => nextRun.isPreventSleepEnabled()).toBe(false);
  });

  it("repairs the login item after the program was moved, and doesn't store a choice that the system refused", async () => {
    const { host, tools, preferences } = shellOn("linux");
    const moved = new AutoStart({ ...host, installation: { ...host.installation, launchCommand: ["/moved"] } });
    expect(await moved.repairAutoStartIfEnabled()).toBe(false);
    await new AutoStart(host).setAutoStartEnabled(true);
    expect([await moved.repairAutoStartIfEnabled(), await moved.repairAutoStartIfEnabled()]).toEqual([true, false]);

    await moved.setAutoStartEnabled(false);
    vi.stubEnv("QUORVEL_AUTOSTART_BACKEND", "registry");
    tools.install("reg", "exit 1");
    await expect(new AutoStart(host).setAutoStartEnabled(true)).rejects.toThrow();
    expect(preferences.read("auto-start")).toBe(false);
  });

  it("replaces the former Start-menu shortcut, and clears a carrier edition's tray cache once", async () => {
    const { host, tools } = shellOn("win32");
    vi.stubEnv("APPDATA", tools.home);
    const programs = join(tools.home, "Microsoft/Windows/Start Menu/Programs");
    const legacy = join(programs, "Quorvel/Quorvel.lnk");
    mkdirSync(dirname(legacy), { recursive: true });
    writeFileSync(legacy, "");
    tools.install("powershell.exe", "cat > wish");
    await ensureStartMenuShortcut(host);
    expect(existsSync(legacy)).toBe(false);
    expect(JSON.parse(atob(readFileSync(join(tools.home, "wish"), "utf8")))).toMatchObject({
      path: join(programs, "Lumaro/Lumaro.lnk"),
      target: "/bin/node",
      arguments: '"/app/entry.js"',
    });

    tools.install("reg", "exit 1");
    expect(await repairTrayNotifyCacheOnce(host)).toBe(false);
    vi.stubEnv("QUORVEL_DISTRIBUTION_ID", " Orlet ");
    expect([await repairTrayNotifyCacheOnce(host), await repairTrayNotifyCacheOnce(host)]).toEqual([true, false]);
    expect(tools.calls("reg").map((call) => call.split("|")[3])).toEqual(["IconStreams", "PastIconsStream"]);
  });

  it("saves downloads under free names inside the folder, also at the same moment", async () => {
    const folder = join(recordingTools().home, "new/downloads");
    const save = async (name: string) => basename(await saveDownloadFile(folder, name, Buffer.from(name)));
    for (const name of [" ", ".", "a/.."]) await expect(save(name)).rejects.toThrow("A valid download filename");
    await Promise.all([" ../a.tar.gz ", "a.tar.gz", "a.tar.gz", ".env", ".env"].map(save));
    expect(readdirSync(folder).sort()).toEqual([".env", ".env (1)", "a.tar (1).gz", "a.tar (2).gz", "a.tar.gz"]);
  });
});

it("looks for the IDE in the program folders of Windows", () => {
  expect(getCandidatePaths("win32", "D:\\me", { ProgramFiles: "E:\\P" }).slice(1, 5)).toEqual([
    "D:\\me\\AppData\\Local\\norvane\\Pyxant\\Pyxant.exe",
    "E:\\P\\Norvane\\Pyxant\\Pyxant.exe",
    "C:\\Program Files (x86)\\Norvane\\Pyxant\\Pyxant.exe",
    "E:\\P\\Pyxant\\Pyxant.exe",
  ]);
});

it("builds the header of a sign-on cookie's site, without its siblings", async () => {
  const domains = [
    ["sso", "Login.example.com"],
    ["b", ".example.com"],
    ["x", "mail.example.com"],
    ["b", "eu.login.example.com"],
    ["Z", "login.example.com"],
    ["y", "alogin.example.com"],
  ] as const;
  const cookies = domains.map(
    ([name, domain], at): Cookie => ({ name, domain, value: `${at}`, path: "/", secure: true, httpOnly: true }),
  );
  const jar = { get: async () => cookies };
  expect(await getSsoCookieHeader(jar, "sso")).toEqual({
    value: "Z=4; b=1; b=3; sso=0",
    domain: "Login.example.com",
    cookieCount: 4,
  });
  await expect(getSsoCookieHeader(jar, "none")).rejects.toMatchObject({ code: "SSO_COOKIE_NOT_FOUND" });
});

it("answers for a speech package that is missing, incomplete or failing", () => {
  const fail = vi.fn((): never => expect.unreachable("speech"));
  const missing = new NativeSpeech(fail);
  missing.stopNativeTranscription("s1");
  expect([missing.startNativeTranscription({}), fail.mock.calls.length]).toEqual([
    { supported: false, nativeEngine: false },
    1,
  ]);
  const packages = [{}, { startTranscription: fail }, { startTranscription: async () => fail() }];
  const answers = packages.map((loaded) => new NativeSpeech(() => loaded).startNativeTranscription({}));
  expect(answers).toEqual([false, false, true].map((supported) => ({ supported, nativeEngine: true })));
});
