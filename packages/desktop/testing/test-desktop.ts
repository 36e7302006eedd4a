/** A running application for a test file, with a folder for its pages and functions that simulate the person. */
import { randomBytes } from "node:crypto";
import { mkdirSync, writeFileSync } from "node:fs";
import { rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterAll, afterEach, beforeAll, expect, vi } from "vitest";
import { evaluate } from "../browser/evaluate.ts";
import {
  type BridgeDefinition,
  DesktopApp,
  type DesktopPage,
  type EngineSettings,
  type WindowOptions,
} from "../index.ts";
import { PageFrame } from "../page/page-frame.ts";
import { Shell } from "../window/shell.ts";

const PATIENCE_MS = 120_000;
vi.setConfig({ testTimeout: 2 * PATIENCE_MS, hookTimeout: PATIENCE_MS });

/** Provides the whole `desktopBridge` to the page as `bridge`. */
export function openBridge(channels: string[], startArguments: string[] = []): BridgeDefinition {
  return { script: { source: 'desktopBridge.expose("bridge", desktopBridge)' }, channels, startArguments };
}

/** Repeats a check until it succeeds. The time limit is long, since the computer may be busy. */
export function eventually<Value>(check: () => Value | Promise<Value>): Promise<Value> {
  return vi.waitFor(check, { timeout: PATIENCE_MS, interval: 20 });
}

export function next(source: { once(name: never, listener: (value?: unknown) => void): unknown }, name: string) {
  return new Promise<unknown>((resolve) => source.once(name as never, resolve));
}

/** Starts an application without a display. `QUORVEL_TEST_WINDOWS` shows real windows instead. */
export function useDesktop(settings: () => EngineSettings | Promise<EngineSettings> = () => ({})) {
  // The folder is only created when the tests start, since skipped tests never delete it.
  const folder = join(tmpdir(), `desktop-test-${randomBytes(6).toString("hex")}`);
  const blank = join(folder, "pages/blank.html");
  const app = new DesktopApp({ name: "test", userDataFolder: join(folder, "data"), endProcess: () => {} });
  const openShell = vi.spyOn(Shell, "open");

  beforeAll(async () => {
    file("pages/blank.html", "<!doctype html><body>blank");
    await app.start({ headless: !process.env.QUORVEL_TEST_WINDOWS, ...(await settings()) });
  });
  afterEach(() => {
    for (const window of app.windows) window.destroy();
  });
  afterAll(async () => {
    await app.exit();
    // Processes that the browser has left may still write files, and only this function looks for new ones when it
    // retries.
    await rm(folder, { recursive: true, force: true, maxRetries: 20 });
  });

  function file(name: string, content: string | Uint8Array): string {
    const path = join(folder, name);
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, content);
    return path;
  }

  async function open(options: WindowOptions = {}) {
    const window = await app.createWindow({ bounds: { width: 900, height: 700 }, ...options });
    const shell: Shell = await openShell.mock.results.at(-1)?.value;
    return { window, user: userOf(shell) };
  }

  /** The colour of a PNG at a point, as decoded by the browser. */
  function colourAt(page: DesktopPage, png: Uint8Array, x: number, y: number) {
    return page.evaluate(`fetch("data:image/png;base64,${Buffer.from(png).toString("base64")}")
      .then((response) => response.blob()).then(createImageBitmap).then((picture) => {
        const canvas = new OffscreenCanvas(1, 1).getContext("2d");
        canvas.drawImage(picture, ${-x}, ${-y});
        return [...canvas.getImageData(0, 0, 1, 1).data.slice(0, 3)].join();
      })`);
  }

  return { app, folder, file, open, colourAt, blank };
}

type MouseButton = "left" | "middle" | "right";

function userOf({ target: { channel }, browser }: Shell) {
  async function click(x: number, y: number, button: MouseButton = "left") {
    for (const type of ["mousePressed", "mouseReleased"] as const) {
      await channel.send("Input.dispatchMouseEvent", { type, x, y, button, clickCount: 1 });
    }
  }

  return {
    browser,
    /** Simulates the close button. The browser asks the window's document first. */
    pressClose: () => channel.post("Page.close"),
    /**
     * Resolves when the browser has got the answer to its next question whether the window's document can be closed.
     */
    questionAnswered: () => next(channel, "Page.javascriptDialogClosed"),
    inShell: <Value>(script: string) => evaluate<Value>(channel, script),
    click,
    /** Clicks exactly once. This waits until the page was drawn, since the click wouldn't reach it before. */
    async clickOnceDrawn(page: DesktopPage, x: number, y: number, button?: MouseButton) {
      await page.evaluate("var isPointedAt; void (onmousemove = () => { isPointedAt = true; })");
      await eventually(async () => {
        await channel.send("Input.dispatchMouseEvent", { type: "mouseMoved", x, y });
        expect(await page.evaluate("isPointedAt")).toBe(true);
      });
      await click(x, y, button);
    },
    async press(key: string, { control = false } = {}) {
      const windowsVirtualKeyCode = { Escape: 27, Enter: 13, ArrowDown: 40 }[key] ?? key.toUpperCase().charCodeAt(0);
      for (const type of ["rawKeyDown", "keyUp"] as const) {
        await channel.send("Input.dispatchKeyEvent", { type, key, windowsVirtualKeyCode, modifiers: control ? 2 : 0 });
      }
    },
    /** Chooses these files in the system's next dialog. Without any files, the browser shows no dialog. */
    async answerSystemPicker(files: readonly string[]) {
      await channel.send("Page.setInterceptFileChooserDialog", { enabled: true, cancel: files.length === 0 });
      channel.once("Page.fileChooserOpened", ({ backendNodeId }) => {
        if (backendNodeId) channel.post("DOM.setFileInputFiles", { files: [...files], backendNodeId });
      });
    },
    type: (text: string) => channel.send("Input.insertText", { text }),
    async drop(path: string, x: number, y: number) {
      const data = { items: [], files: [path], dragOperationsMask: 1 };
      for (const type of ["dragEnter", "dragOver", "drop"] as const) {
        await channel.send("Input.dispatchDragEvent", { type, x, y, data });
      }
    },
    /** Kills the process of the page with this frame, as the system would. */
    async crash(page: DesktopPage) {
      const owner = browser.ownerOf(page.frameId ?? "");
      if (owner instanceof PageFrame) owner.target?.channel.post("Page.crash");
    },
    /** Removes the page's target without a message, like the browser does if it hasn't accepted the document yet. */
    takeTarget(page: DesktopPage) {
      const owner = browser.ownerOf(page.frameId ?? "");
      if (owner instanceof PageFrame) owner.target?.channel.close();
    },
    /** Kills the process of the page that `load` opens, as soon as it exists. */
    async killOnArrival(page: DesktopPage, load: () => Promise<unknown>) {
      const renderers = async () => {
        const { processInfo } = await browser.channel.send("SystemInfo.getProcessInfo");
        return processInfo.filter(({ type }) => type === "renderer");
      };
      // The window's own process is the busy one. That for the next page may have been started before.
      await evaluate(channel, "for (const end = performance.now() + 200; performance.now() < end; );");
      const [own] = (await renderers()).sort((a, b) => b.cpuTime - a.cpuTime);
      const loaded = load();
      await eventually(() => expect(browser.ownerOf(page.frameId ?? "")).toHaveProperty("target.id"));
      for (const { id } of await renderers()) if (id !== own?.id) process.kill(id, "SIGKILL");
      await loaded;
    },
  };
}
