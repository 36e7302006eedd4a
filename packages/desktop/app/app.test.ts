import { spawn } from "node:child_process";
import { once } from "node:events";
import { existsSync, mkdtempSync, readdirSync, readFileSync, readlinkSync } from "node:fs";
import { rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { dirname, join, resolve } from "node:path";
import { fileURLToPath } from "node:url";
import { describe, expect, it, onTestFinished, vi } from "vitest";
import { DesktopApp, findBrowser } from "../index.ts";
import { eventually, next, useDesktop } from "../testing/test-desktop.ts";
import { serve } from "../testing/test-server.ts";
import { Shell } from "../window/shell.ts";

function temporaryFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), "desktop-test-"));
  onTestFinished(() => rm(folder, { recursive: true, force: true, maxRetries: 20 }));
  return folder;
}

describe("launches", () => {
  it("use the running instance, also after one has crashed, and a delayed quit still relaunches the program", async () => {
    const folder = temporaryFolder();
    const program = fileURLToPath(new URL("../testing/launched-program.ts", import.meta.url));
    const launch = (...args: string[]) => {
      const env = { ...process.env, PROGRAM_FOLDER: folder };
      const child = spawn(process.execPath, ["--import", "tsx", program, ...args], { env, stdio: "inherit" });
      onTestFinished(() => void child.kill());
      return { child, exited: once(child, "exit") };
    };
    const events = () =>
      readFileSync(join(folder, "events"), "utf8")
        .trim()
        .split("\n")
        .map((line) => JSON.parse(line));

    const died = launch("--dies");
    await eventually(() => expect(events()).toHaveLength(1));
    died.child.kill("SIGKILL");
    await died.exited;
    const first = launch();
    await eventually(() => expect(events()).toHaveLength(2));
    const second = launch("--open-file=b.pptx");
    expect([(await second.exited)[0], (await first.exited)[0]]).toEqual([0, 0]);
    await eventually(() =>
      expect(events()).toEqual([
        ["first", ["--dies"]],
        ["first", []],
        ["second-instance", ["--open-file=b.pptx"], { paths: ["a.pptx"] }],
        ["quit held back"],
        ["open-file", resolve("b.pptx")],
        ["first", ["--again"]],
      ]),
    );
  });

  it("fail plainly without a browser", async () => {
    const browserPath = join(temporaryFolder(), "missing");
    expect(findBrowser({ ...process.env, QUORVEL_BROWSER: browserPath })).toBeUndefined();
    expect(findBrowser({ QUORVEL_BROWSER: process.execPath })).toBe(process.execPath);
    const app = new DesktopApp({ name: "test", userDataFolder: temporaryFolder() });
    await expect(app.start({ browserPath })).rejects.toMatchObject({ code: "DESKTOP_BROWSER_FAILED" });
    await expect(app.createWindow()).rejects.toMatchObject({ code: "DESKTOP_NOT_READY" });
  });
});

it.skipIf(process.platform === "win32")("an exit on a busy computer keeps what a page has stored last", async () => {
  const userDataFolder = temporaryFolder();
  const origin = await serve((_, response) => response.setHeader("Content-Type", "text/html").end());
  const openShell = vi.spyOn(Shell, "open");
  async function run(script: string) {
    const app = new DesktopApp({ name: "test", userDataFolder, endProcess: () => {} });
    await app.start({ headless: !process.env.QUORVEL_TEST_WINDOWS });
    const { page } = await app.createWindow();
    await page.load(origin);
    const result = await page.evaluate(script);
    const shell: Shell = await openShell.mock.results.at(-1)?.value;
    const { processInfo } = await shell.browser.channel.send("SystemInfo.getProcessInfo");
    const helpers = processInfo.filter(({ type }) => /storage/i.test(type));
    expect(helpers, JSON.stringify(processInfo)).not.toEqual([]);
    for (const { id } of helpers) process.kill(id, "SIGSTOP");
    setTimeout(() => {
      try {
        for (const { id } of helpers) process.kill(id, "SIGCONT");
      } catch {
        // The exit hasn't waited for them.
      }
    }, 1000);
    await app.exit();
    return result;
  }
  await run('localStorage.draft = "half a sentence"');
  expect(await run("localStorage.draft")).toBe("half a sentence");
});

describe("a running application", () => {
  const { app, open } = useDesktop();

  it("has opened no debugging port", () => {
    const profile = readdirSync(join(app.paths.userData, "browser"));
    expect(profile).toContain("Default");
    expect(profile).not.toContain("DevToolsActivePort");
  });

  it("closes a tab that another program's link has opened, and passes the link on", async () => {
    const { browser } = (await open()).user;
    const passOn = vi.spyOn(browser.process, "passOn");
    const closed: string[] = [];
    browser.channel.on("Target.targetDestroyed", ({ targetId }) => closed.push(targetId));
    const { targetId } = await browser.channel.send("Target.createTarget", { url: "https://example.com/a?b" });
    await eventually(() => expect(closed).toContain(targetId));
    expect(passOn.mock.calls).toEqual([["https://example.com/a?b"]]);
  });

  it("measures the processes that draw its pages", async () => {
    await open();
    const sizes = await app.rendererMemory();
    expect(sizes.length).toBeGreaterThan(0);
    expect(Math.min(...sizes)).toBeGreaterThan(1024);
  });

  it("is notified when a process of the browser or the whole browser ends", async () => {
    const { window, user } = await open();
    const { processInfo } = await user.browser.channel.send("SystemInfo.getProcessInfo");
    const kill = (type: string) => process.kill(processInfo.find((info) => info.type === type)!.id, "SIGKILL");
    if (process.platform === "linux") {
      expect((await Promise.all([next(app, "child-process-gone"), kill("GPU")]))[0]).toMatchObject({ type: "gpu" });
    }
    const socket =
      process.platform === "win32" ? "" : readlinkSync(join(app.paths.userData, "browser/SingletonSocket"));
    const [gone] = await Promise.all([
      next(app, "child-process-gone"),
      next(app, "all-windows-closed"),
      kill("browser"),
    ]);
    expect([gone, window.isDestroyed]).toMatchObject([{ type: "browser" }, true]);
    if (socket) await eventually(() => expect(existsSync(dirname(socket))).toBe(false));
  });
});
