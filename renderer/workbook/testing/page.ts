/** Opens the built page in a browser, with a host in this process. Used by tests and by `show.ts`. */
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

/** The limit for each step. It is long, since the machine may be busy. */
const PATIENCE_MS = 60_000;

let built: Promise<unknown> | undefined;

/** Builds the page once in each process, unless the whole program is built. `QUORVEL_BUILD` names the folder. */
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
  /** Shows the workbook in a frame beside a text field, like beside a conversation. */
  readonly beside?: boolean;
  /** Replace answers of the host. If they need the host, this is a function, since the page sends requests early. */
  readonly answers?: Answers | ((host: TestHost) => Answers);
}

export interface WorkbookPage {
  readonly page: Page;
  /** The frame with the workbook. This is the page's main frame, unless the workbook is beside something else. */
  readonly frame: Frame;
  readonly host: TestHost;
  /** The errors in the page so far. */
  readonly problems: readonly string[];
  /** Waits until a workbook is open and has the keyboard focus. By default, this is the one of `openWorkbookPage`. */
  untilOpen(name?: string): Promise<void>;
  /** Selects cells with the name box, and waits until the grid has the keyboard focus again. */
  goTo(cells: string): Promise<void>;
  /** Saves with Ctrl+S, and opens the saved file. */
  save(): Promise<OpenedWorkbook>;
  /** Sends an event of the main process, as in `emit("onMenuAction", "save")`. */
  emit(event: string, ...args: readonly unknown[]): Promise<void>;
  close(): Promise<void>;
}

/**
 * Bytes that pages will fetch, by their addresses. As a part of an answer, the bytes of a long list would take longer
 * to transfer than the page needs to compute the list.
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
/** The origin of all pages. It never changes, since the browser finds compiled scripts by their address. */
let origin: Promise<string> | undefined;
let profile: string | undefined;

/**
 * The browser's features that are switched off. The list contains those of Playwright, since the browser only uses the
 * last list that it gets. With `BackgroundResourceFetch`, the browser would compile all scripts again, although it has
 * stored the compiled ones. With three others, it would load pop-ups for its address bar.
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
 * The page of a test is only open for seconds, so optimising its scripts would take longer than it saves. Benchmarks
 * need the normal speed.
 */
const COMPILERS = process.env.VITEST ? "--no-maglev --no-turbofan" : "";

/**
 * Starts the browser with a profile that all pages share. It stores the compiled scripts, and compiling these is more
 * than a third of the work of opening the page. Pages store nothing else in it, except for the theme, which their host
 * sets anyway.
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
 * Opens an empty page in the same process as earlier pages. The scripts are already available there, which saves a
 * third of the work. Documents and the state of their scripts are still separate.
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

/**
 * Waits until the grid has the keyboard focus. It gets the focus a moment after its workbook has opened, even if a test
 * is using a field by then.
 */
export function gridHasKeyboard(page: Page | Frame): Promise<void> {
  return page.getByRole("textbox", { name: "正在打开…" }).waitFor({ state: "detached" });
}

/** Clicks on a filter's arrow until its panel is open. The arrow may not be drawn yet. */
export async function openFilter(page: Page, x: number, y: number): Promise<void> {
  const panel = page.locator('[data-u-comp="sheets-filter-panel"]').first();
  while (!(await panel.isVisible())) {
    await page.mouse.click(x, y);
    await panel.waitFor({ timeout: 3000 }).catch(() => {});
  }
}

/** Closes the browser. This is only necessary for benchmarks and after a failure, since it ends with this process. */
export async function closeBrowser(): Promise<void> {
  await (await opener)?.context().close();
  opener = undefined;
}

/** Provides the bridge to the host. This function runs in the page, before its own scripts. */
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
  // The driver converts each value of a list separately, which takes long. So the JSON of a save is sent as a text.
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
