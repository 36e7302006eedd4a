/** What the platform costs over the bare browser: at start-up, for a call, and for bulk bytes. */
import { randomBytes } from "node:crypto";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { median, printRatio, sideBySide } from "../../scripts/measure.ts";
import { deferred } from "./base/waiting.ts";
import { BrowserProcess } from "./browser/browser-process.ts";
import { evaluate } from "./browser/evaluate.ts";
import { prepareProfile } from "./browser/switches.ts";
import { DesktopApp, type DesktopPage } from "./index.ts";
import { hasVirtualDisplay, startVirtualDisplay } from "./testing/virtual-display.ts";

const ROUNDS = 7;
/** When the page first painted, in milliseconds since the epoch. */
const FIRST_PAINT = `new Promise((resolve) => new PerformanceObserver((list) => {
  resolve(performance.timeOrigin + list.getEntries()[0].startTime);
}).observe({ type: "paint", buffered: true }))`;

const stopDisplay = hasVirtualDisplay ? await startVirtualDisplay() : undefined;
const settings = { headless: !stopDisplay && process.platform === "linux" };
const folder = mkdtempSync(join(tmpdir(), "desktop-bench-"));
const plainPage = join(folder, "page.html");
writeFileSync(plainPage, "<!doctype html><h1>A page</h1>");
const bridge = { script: { source: 'desktopBridge.expose("bridge", desktopBridge)' }, channels: ["echo"] };
const newApp = () => new DesktopApp({ name: "bench", userDataFolder: join(folder, "app"), endProcess: () => {} });

/** From starting the browser until a window shows one page from disk. */
async function paintPlainPage(): Promise<number> {
  const url = pathToFileURL(plainPage).href;
  await prepareProfile(join(folder, "plain"));
  const start = Date.now();
  const browser = new BrowserProcess(join(folder, "plain"), settings);
  const shown = deferred<string>();
  browser.channel.on("Target.targetInfoChanged", ({ targetInfo }) => {
    if (targetInfo.url === url) shown.resolve(targetInfo.targetId);
  });
  await browser.channel.send("Target.setDiscoverTargets", { discover: true });
  if (settings.headless) await browser.channel.send("Target.createTarget", { url, newWindow: true });
  else await browser.askForWindow(url);
  const { sessionId } = await browser.channel.send("Target.attachToTarget", {
    targetId: await shown.promise,
    flatten: true,
  });
  const painted = await evaluate<number>(browser.channel.child(sessionId), FIRST_PAINT);
  await browser.close();
  return painted - start;
}

/** From starting the browser until the first, and until the last, of a window's page and five views has painted. */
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
  const rounds = [];
  for (let round = 0; round <= ROUNDS; round++)
    rounds.push({ plain: await paintPlainPage(), ...(await paintFiveViews()) });
  const warm = rounds.slice(1);
  const plain = median(warm.map((round) => round.plain));
  printRatio(
    "first paint of a window with five views",
    median(warm.map(({ first }) => first)),
    "one plain page",
    plain,
  );
  printRatio("all of its six pages painted", median(warm.map(({ last }) => last)), "one plain page", plain);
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
  stopDisplay?.();
  rmSync(folder, { recursive: true, force: true, maxRetries: 10 });
}
