/**
 * The built page in a browser, beside a host in this process. For tests, and for looking at the page: see `show.ts`.
 */

import { randomUUID } from "node:crypto";
import { mkdtempSync, rmSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { createServer } from "node:http";
import { tmpdir } from "node:os";
import { basename, extname, join } from "node:path";
import { findBrowser, SCRIPT_SWITCHES } from "@quorvel/desktop";
import { chromium, type Frame, type Page } from "playwright-core";
import { build } from "vite";
import { BUILD_FOLDER, isBuilt } from "../../../scripts/build/folder.mjs";
import { PAGES, page as pageConfig } from "../../../scripts/build/targets.ts";
import { patchPackages } from "../../../scripts/patches.mjs";
import { pause } from "../../../shared/index.ts";
import { type OpenedWorkbook, openWorkbookBytes } from "../../../xlsx-runtime/file/index.ts";
import { type Answers, createTestHost, type TestHost, type WorkbookSource } from "./host.ts";
import { isWorkbookOpen } from "./opened.ts";

const FOLDER = join(BUILD_FOLDER, "pages", "workbook");
const TYPES: Readonly<Record<string, string>> = {
  ".html": "text/html",
  ".js": "text/javascript",
  ".css": "text/css",
  ".svg": "image/svg+xml",
  ".woff2": "font/woff2",
};

const PAGE_FILE = "xlsx-native.html";
const BESIDE = "beside.html";
const OPENER = "opener.html";
/** The pages that only tests need, by their paths. */
const TEST_PAGES: Readonly<Record<string, string>> = {
  [`/${BESIDE}`]: `<!doctype html><meta charset="utf-8"><body style="margin:0;display:flex;height:100vh">
    <iframe src="${PAGE_FILE}" style="flex:1;border:0"></iframe><textarea aria-label="对话"></textarea>`,
  [`/${OPENER}`]: "<!doctype html>",
};

/** The machine may be busy. */
const PATIENCE_MS = 60_000;

let built: Promise<unknown> | undefined;

/** Once a process, unless the whole program is built. It goes into the folder that `QUORVEL_BUILD` names. */
function buildWorkbookPage(): Promise<unknown> {
  built ??= patchPackages().then<unknown>(() =>
    isBuilt() ? undefined : build(pageConfig("workbook", PAGES.workbook)),
  );
  return built;
}

export interface PageOptions extends WorkbookSource {
  readonly width?: number;
  readonly height?: number;
  readonly theme?: "light" | "dark";
  /** Shown in a frame beside a field of another page, as beside a conversation. */
  readonly beside?: boolean;
  /** Take the place of the host's own. The page asks for some before it has loaded, so they are given the host. */
  readonly answers?: Answers | ((host: TestHost) => Answers);
}

export interface WorkbookPage {
  readonly page: Page;
  /** The workbook's own: the page's only one, unless something else is beside it. */
  readonly frame: Frame;
  readonly host: TestHost;
  /** What went wrong in the page so far. */
  readonly problems: readonly string[];
  /** Waits until this workbook is open and has the keys: the page's first, unless another is named. */
  untilOpen(name?: string): Promise<void>;
  /** Selects cells by the name box, and waits until the grid has the keys again. */
  goTo(cells: string): Promise<void>;
  /** Saves with the keys, and opens what the file holds then. */
  save(): Promise<OpenedWorkbook>;
  /** Sends one of the main process's events: `emit("onMenuAction", "save")`. */
  emit(event: string, ...args: readonly unknown[]): Promise<void>;
  close(): Promise<void>;
}

/**
 * Bytes that pages are about to fetch, by their addresses. Sent with an answer, those of a long list would take the
 * driver longer than the page takes to compute it.
 */
const bytesToFetch = new Map<string, Uint8Array>();

function byAddress(answer: unknown): unknown {
  if (Array.isArray(answer)) return answer.map(byAddress);
  if (!(answer instanceof Uint8Array)) return answer;
  const address = `/bytes/${randomUUID()}`;
  bytesToFetch.set(address, answer);
  return { bytesAt: address };
}

/** The browser's first page, which opens all others. */
let opener: Promise<Page> | undefined;
/**
 * The address of the page. It stays the same for the whole process, since the browser knows compiled scripts again by
 * their address.
 */
let origin: Promise<string> | undefined;
let profile: string | undefined;

/**
 * The features that Playwright switches off, and some more. With `BackgroundResourceFetch`, the browser compiles all
 * scripts anew although it has stored them compiled. With three others, it loads pop-ups for its address bar. The browser
 * only uses the last list that it gets, so this one repeats Playwright's.
 */
const DISABLED_FEATURES = [
  "BackgroundResourceFetch",
  "AimEnabled",
  "AvoidCorsURLLoaderRestartOnRedirect",
  "AvoidUnnecessaryBeforeUnloadCheckSync",
  "DestroyProfileOnBrowserClose",
  "HttpsFirstBalancedModeAutoEnable",
  "HttpsUpgrades",
  "LensOverlay",
  "MediaRouter",
  "NetworkTimeServiceQuerying",
  "OptimizationHints",
  "PaintHolding",
  "PreconnectToSearch",
  "PreloadTopChromeWebUI",
  "SuppressFullscreenFromUnfocusedView",
  "TcpPortRandomizationWin",
  "ThirdPartyStoragePartitioning",
  "WebUIOmniboxAimPopup",
  "WebUIOmniboxPopup",
  "msEdgeUpdateLaunchServicesPreferredVersion",
  "msForceBrowserSignIn",
];

/**
 * The page of a test lives for seconds, in which optimising its scripts takes longer than it saves. Benchmarks need the
 * speed that people get.
 */
const COMPILERS = process.env.VITEST ? "--no-maglev --no-turbofan" : "";

/**
 * Compiling its scripts is more than a third of the work of opening the page. A browser keeps what it has compiled only
 * in a profile, which all pages share for that; they store nothing else there but the colours that their host tells them
 * anyway.
 */
async function launchBrowser(address: string): Promise<Page> {
  if (!profile) {
    const folder = mkdtempSync(join(tmpdir(), "quorvel-workbook-page-"));
    process.once("exit", () => rmSync(folder, { recursive: true, force: true }));
    profile = folder;
  }
  const browser = await chromium.launchPersistentContext(profile, {
    executablePath: findBrowser(),
    args: [`--js-flags=${SCRIPT_SWITCHES} ${COMPILERS}`, `--disable-features=${DISABLED_FEATURES.join()}`],
    reducedMotion: "reduce",
  });
  const [first = await browser.newPage()] = browser.pages();
  first.setDefaultTimeout(PATIENCE_MS);
  await first.goto(address);
  return first;
}

/**
 * Opens an empty page, which the browser puts into the process of its opener. The scripts are ready there since the
 * earlier pages, which saves a third of the work. Documents, and what their scripts hold, are as separate as otherwise.
 */
async function newPage(): Promise<Page> {
  opener ??= launchBrowser(`${await origin}/${OPENER}`);
  const from = await opener;
  const [page] = await Promise.all([
    from.waitForEvent("popup"),
    from.evaluate(() => {
      window.open("");
    }),
  ]);
  return page;
}

export async function openWorkbookPage(options: PageOptions): Promise<WorkbookPage> {
  await buildWorkbookPage();
  origin ??= serve();
  // As in the program, the host opens the file while the browser starts the page.
  const [page, host] = await Promise.all([newPage(), createTestHost(options)]);
  const { width = 1440, height = 900, theme = "light" } = options;
  const own = typeof options.answers === "function" ? options.answers(host) : options.answers;
  const answers: Answers = { ...host.answers, getTheme: () => theme, ...own };
  page.setDefaultTimeout(PATIENCE_MS);
  await page.setViewportSize({ width, height });
  const problems: string[] = [];
  page.on("pageerror", (error) => problems.push(error.stack ?? error.message));
  page.on("console", (message) => message.type() === "error" && problems.push(message.text()));
  await page.exposeFunction("askTestHost", async (name: string, sent: never[] | string) => {
    const args: never[] = typeof sent === "string" ? JSON.parse(sent) : sent;
    const answer = answers[name];
    if (!answer) throw new Error(`The test's host doesn't answer ${name}.`);
    return byAddress(await answer(...args));
  });
  // tsx names each function with a helper that the page doesn't have.
  await page.addInitScript({ content: `globalThis.__name = (named) => named; (${installBridge})();` });
  await page.goto(`${await origin}/${options.beside ? BESIDE : PAGE_FILE}`);
  const frame = page.mainFrame().childFrames()[0] ?? page.mainFrame();
  const name = options.name ?? basename(options.path ?? "");
  async function until(isSo: () => Promise<boolean> | boolean, what: string): Promise<void> {
    const deadline = Date.now() + PATIENCE_MS;
    while (!(await isSo())) {
      if (Date.now() > deadline) {
        const seen = { says: await frame.locator("body").innerText(), problems };
        throw new Error(`${what}: ${JSON.stringify(seen)}`);
      }
      await pause(20);
    }
  }
  return {
    page,
    frame,
    host,
    problems,
    async untilOpen(opened = name) {
      await until(() => isWorkbookOpen(frame, opened), `${opened} has not opened`);
      await gridHasKeyboard(frame);
    },
    async goTo(cells) {
      const nameBox = frame.getByRole("textbox", { name: "名称框" });
      await nameBox.fill(cells);
      await nameBox.press("Enter");
      const isLeft = () => nameBox.evaluate((box) => box !== document.activeElement);
      await until(isLeft, `The name box has not gone to ${cells}`);
    },
    async save() {
      const before = host.saved.length;
      await page.keyboard.press("ControlOrMeta+s");
      await until(() => host.saved.length > before, `${name} has not been saved`);
      return openWorkbookBytes(host.saved.at(-1) ?? new Uint8Array(), name);
    },
    emit: (event, ...args) =>
      frame.evaluate(
        ([name, values]) => window.dispatchEvent(new CustomEvent(`test-host:${name}`, { detail: values })),
        [event, args] as const,
      ) as Promise<never>,
    close: () => page.close(),
  };
}

/** The grid takes the keyboard a moment after its workbook has opened, also from a field that a test fills at once. */
export function gridHasKeyboard(page: Page | Frame): Promise<void> {
  return page.getByRole("textbox", { name: "正在打开…" }).waitFor({ state: "detached" });
}

/** Clicks on a filter's arrow until its panel is there. The arrow may not be drawn yet. */
export async function openFilter(page: Page, x: number, y: number): Promise<void> {
  const panel = page.locator('[data-u-comp="sheets-filter-panel"]').first();
  while (!(await panel.isVisible())) {
    await page.mouse.click(x, y);
    await panel.waitFor({ timeout: 3000 }).catch(() => {});
  }
}

/** For benchmarks, and after a failure. Otherwise the browser ends with this process. */
export async function closeBrowser(): Promise<void> {
  await (await opener)?.context().close();
  opener = undefined;
}

/** Runs in the page before its own scripts. */
function installBridge(): void {
  const withBytes = async (answer: unknown): Promise<unknown> => {
    if (Array.isArray(answer)) return Promise.all(answer.map(withBytes));
    if (typeof answer !== "object" || answer === null || !("bytesAt" in answer)) return answer;
    const fetched = await fetch(String(answer.bytesAt));
    return new Uint8Array(await fetched.arrayBuffer());
  };
  const send: (name: string, args: readonly unknown[] | string) => Promise<unknown> = Reflect.get(
    window,
    "askTestHost",
  );
  // The driver takes each value of a list apart, but not a text. A save is plain JSON.
  const ask = (name: string, args: readonly unknown[]) =>
    send(name, name === "saveWorkbookHandoff" ? JSON.stringify(args) : args).then(withBytes);
  const clipboard = {
    read: () => ask("readClipboard", []),
    write: (content: unknown) => ask("writeClipboard", [content]),
  };
  const subscribe = (name: string) => (handler: (...args: readonly unknown[]) => void) => {
    const listener = (event: Event) => handler(...(event as CustomEvent<unknown[]>).detail);
    window.addEventListener(`test-host:${name}`, listener);
    return () => window.removeEventListener(`test-host:${name}`, listener);
  };
  const bridge = new Proxy(
    {},
    {
      get: (_, name) => {
        if (name === "clipboard") return clipboard;
        const text = String(name);
        return /^on[A-Z]/.test(text) ? subscribe(text) : (...args: readonly unknown[]) => ask(text, args);
      },
    },
  );
  Object.defineProperty(window, "workbookHost", { value: bridge });
}

function serve(): Promise<string> {
  const files = createServer(async (request, response) => {
    const path = new URL(request.url ?? "/", "http://localhost").pathname;
    try {
      const bytes = bytesToFetch.get(path);
      bytesToFetch.delete(path);
      const body = bytes ?? TEST_PAGES[path] ?? (await readFile(join(FOLDER, path)));
      const headers = { "content-type": TYPES[extname(path)] ?? "application/octet-stream" };
      // The names of these files change with their contents.
      const lasts = path.startsWith("/assets/") && { "cache-control": "max-age=86400, immutable" };
      response.writeHead(200, { ...headers, ...lasts }).end(body);
    } catch {
      response.writeHead(path === "/favicon.ico" ? 204 : 404).end();
    }
  });
  return new Promise((resolve) => {
    files.unref().listen(0, "127.0.0.1", () => {
      const address = files.address();
      const port = typeof address === "object" ? address?.port : undefined;
      resolve(`http://127.0.0.1:${port}`);
    });
  });
}
