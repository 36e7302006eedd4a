/** Compares the platform with the browser alone: at the start, for a call, and for large amounts of data. */
import { spawn } from "node:child_process";
import { randomBytes } from "node:crypto";
import { once } from "node:events";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Readable, Writable } from "node:stream";
import { setTimeout as delay } from "node:timers/promises";
import { pathToFileURL } from "node:url";
import { median, printRatio, sideBySide } from "../../scripts/measure.ts";
import { Connection } from "./browser/connection.ts";
import { browserSwitches, prepareProfile } from "./browser/switches.ts";
import { DesktopApp, type DesktopPage, findBrowser } from "./index.ts";
import { hasVirtualDisplay, startVirtualDisplay } from "./testing/virtual-display.ts";

const ROUNDS = 7;
/** The time when the page was first painted, in milliseconds since the epoch. */
const FIRST_PAINT = `new Promise((resolve) => new PerformanceObserver((list) => {
  resolve(performance.timeOrigin + list.getEntries()[0].startTime);
}).observe({ type: "paint", buffered: true }))`;
/** Writes the time of the last of several paints to the title, where it can be read without affecting the page. */
const titleAfterPaints = (count: number) => `const paints = []; onmessage = ({ data }) => {
  if (paints.push(data) === ${count}) document.title = Math.round(Math.max(...paints));
};`;
const PAGE = `<!doctype html><h1>A page</h1>
<script>${titleAfterPaints(1)} ${FIRST_PAINT}.then((time) => top.postMessage(time, "*"))</script>`;

const stopDisplay = hasVirtualDisplay ? await startVirtualDisplay() : undefined;
const settings = { headless: !stopDisplay && process.platform === "linux" };
const folder = mkdtempSync(join(tmpdir(), "desktop-bench-"));
const plainPage = join(folder, "page.html");
writeFileSync(plainPage, PAGE);
const bridge = { script: { source: 'desktopBridge.expose("bridge", desktopBridge)' }, channels: ["echo"] };
const newApp = () => new DesktopApp({ name: "bench", userDataFolder: join(folder, "app"), endProcess: () => {} });

/** The time from starting only the browser on a page until the page and its frames were painted. */
async function paintInBareBrowser(url: string): Promise<number> {
  const profile = join(folder, "bare");
  prepareProfile(profile);
  const switches = browserSwitches(profile, settings).filter((text) => text !== "--no-startup-window");
  const start = Date.now();
  const child = spawn(findBrowser() ?? "", [...switches, settings.headless ? url : `--app=${url}`], {
    stdio: ["ignore", "ignore", "ignore", "pipe", "pipe"],
  });
  const browser = new Connection(child.stdio[4] as Readable, child.stdio[3] as Writable).root;
  let painted: string | undefined;
  while (!painted) {
    await delay(200);
    const { targetInfos } = await browser.send("Target.getTargets", {});
    painted = targetInfos.find(({ title }) => /^\d+$/.test(title))?.title;
  }
  browser.post("Browser.close");
  await once(child, "exit");
  return Number(painted) - start;
}

/**
 * The time from starting the browser until a window's page and five views were painted, for the first and for the last
 * of them.
 */
async function paintFiveViews(): Promise<{ first: number; last: number }> {
  const app = newApp();
  const start = Date.now();
  await app.start(settings);
  const window = await app.createWindow({ bridge });
  const views = [0, 1, 2, 3, 4].map((index) =>
    window.createView({ bridge, visible: true, bounds: { x: index * 150, y: 100, width: 150, height: 200 } }),
  );
  const paint = (page: DesktopPage) => page.loadFile(plainPage).then(() => page.evaluate(FIRST_PAINT));
  const painted = (await Promise.all([window, ...views].map(({ page }) => paint(page)))).map(Number);
  await app.exit();
  return { first: Math.min(...painted) - start, last: Math.max(...painted) - start };
}

async function measureFirstPaint(): Promise<void> {
  const server = createServer((_request, response) => response.setHeader("Content-Type", "text/html").end(PAGE));
  await once(server.listen(0, "localhost"), "listening");
  const { port } = server.address() as AddressInfo;
  const frames = [0, 1, 2, 3, 4, 5].map((site) => `<iframe src="http://site${site}.localhost:${port}/"></iframe>`);
  const framesPage = join(folder, "frames.html");
  writeFileSync(framesPage, `<!doctype html><script>${titleAfterPaints(frames.length)}</script>${frames.join("")}`);
  const rounds = [];
  for (let round = 0; round <= ROUNDS; round++) {
    const plain = await paintInBareBrowser(pathToFileURL(plainPage).href);
    const framed = await paintInBareBrowser(pathToFileURL(framesPage).href);
    rounds.push({ plain, framed, ...(await paintFiveViews()) });
  }
  server.close();
  const warm = rounds.slice(1);
  const typical = (key: "plain" | "framed" | "first" | "last") => median(warm.map((round) => round[key]));
  printRatio("a window with five views, all painted", typical("last"), "one plain page", typical("plain"));
  printRatio("  the first of its six pages", typical("first"), "one plain page", typical("plain"));
  printRatio("  all six", typical("last"), "six frames of six sites in the bare browser", typical("framed"));
}

async function measureBridge(): Promise<void> {
  const app = newApp();
  await app.start(settings);
  const { page } = await app.createWindow({ bridge });
  await page.loadFile(plainPage);
  app.messages.handle("echo", (_sender, value) => value);
  await page.evaluate("void (globalThis.bytes = new Uint8Array(16 * 2 ** 20).map(() => Math.random() * 256))");
  const calls = await sideBySide(ROUNDS, {
    bridge: () => page.evaluate('(async () => { for (let n = 0; n < 200; n++) await bridge.invoke("echo", n); })()'),
    async bare() {
      for (let n = 0; n < 200; n++) await page.evaluate("0");
    },
  });
  printRatio("a bridge request", calls.bridge / 200, "a bare round trip to the page", calls.bare / 200);
  const base64 = JSON.stringify(randomBytes(16 * 2 ** 20).toString("base64"));
  const bulk = await sideBySide(3, {
    bridge: () => page.evaluate('bridge.invoke("echo", bytes).then((back) => back.length)'),
    pipe: () => page.evaluate(base64),
  });
  printRatio("16 MB there and back", bulk.bridge, "the same as base64 through the pipe", bulk.pipe);
  await app.exit();
}

try {
  await measureFirstPaint();
  await measureBridge();
} finally {
  await stopDisplay?.();
  rmSync(folder, { recursive: true, force: true, maxRetries: 10 });
}
