/** The browser's command line, its environment and the preferences of its profile. */
import { spawnSync } from "node:child_process";
import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Rectangle } from "../base/rectangles.ts";

/** Settings of the web engine. They hold for all windows and sessions and cannot change once it runs. */
export interface EngineSettings {
  /** The browser's path; by default what `findBrowser` finds. */
  readonly browserPath?: string;
  /** Whether to run without a display. Windows still exist and are painted. */
  readonly headless?: boolean;
  /** The proxy. By default the system's settings apply. */
  readonly proxy?: "direct" | { readonly server: string; readonly bypass?: readonly string[] };
  readonly hardwareAcceleration?: boolean;
  readonly sandbox?: boolean;
  /**
   * The position where each window appears before it is moved to its own bounds. The person can see its blank content
   * there.
   */
  readonly firstBounds?: Rectangle;
  /**
   * Decides about an address whose certificate the system doesn't trust. By default, none is accepted. The browser
   * remembers the decision for the host until it gets another certificate.
   */
  readonly acceptsCertificate?: (address: string) => boolean | Promise<boolean>;
  /**
   * The port on which any local program can control the pages. With 0, the browser chooses one and writes it to
   * `DevToolsActivePort`.
   */
  readonly remoteDebuggingPort?: number;
}

const UNUSED_FEATURES = [
  "Translate",
  "MediaRouter",
  "OptimizationHints",
  "OverscrollHistoryNavigation",
  "HttpsUpgrades",
  // Windows have no address bar, but the browser would still load its pop-ups, which takes longer than the program's
  // own page.
  "WebUIOmniboxPopup",
  "WebUIOmniboxAimPopup",
  "PreloadTopChromeWebUI",
  // This feature overrides --disable-renderer-backgrounding. On a busy computer, a hidden view would hardly get any
  // time to answer.
  "PMProcessPriorityPolicy",
  // This feature requests the time from the browser's company.
  "NetworkTimeServiceQuerying",
  // With this feature, connections on Windows sometimes find no port, including those to our own services
  // (crbug.com/572515601).
  "TcpPortRandomizationWin",
  // Otherwise, Edge asks the person to sign in before it shows anything.
  "msForceBrowserSignIn",
];

const WANTED_FEATURES = [
  // Without this feature, cookies are sent to all ports of a host. On a loopback address, these can belong to other
  // programs and other people.
  "EnablePortBoundCookies",
  "EnableSchemeBoundCookies",
  // Otherwise, the browser only learns from the response of a shell that it needs a process of its own, when it has
  // already started another one.
  "OriginKeyedProcessesByDefault",
];

/** An address whose port the browser blocks, so that nothing is requested from it. */
const NOWHERE = "http://127.0.0.1:1";

/** The switches for pages with large scripts. */
export const SCRIPT_SWITCHES = [
  // Otherwise the first error or refusal in a script makes the browser parse all of it again to find the position.
  "--no-enable-lazy-source-positions",
  // In MB. By default, the memory for new objects is so small at first that it is full dozens of times while a workbook
  // opens. Each time, the browser copies all objects in use, which takes a quarter of the time.
  "--min-semi-space-size=16",
].join(" ");

const ALWAYS = [
  "--remote-debugging-pipe",
  "--no-startup-window",
  "--site-per-process",
  "--no-first-run",
  "--no-default-browser-check",
  "--disable-background-networking",
  "--disable-component-update",
  // This disables components that the browser would download immediately, and a request for the accounts of its
  // company. The usual switch for the latter would show a warning.
  `--component-updater=url-source=${NOWHERE}`,
  `--gaia-config-contents=${JSON.stringify({ urls: { gaia_url: { url: NOWHERE } } })}`,
  "--disable-default-apps",
  "--disable-extensions",
  "--disable-sync",
  "--disable-hang-monitor",
  "--disable-popup-blocking",
  "--disable-back-forward-cache",
  "--disable-pinch",
  "--hide-crash-restore-bubble",
  "--autoplay-policy=no-user-gesture-required",
  // These switches keep the rate of timers, and allow capturing pages while a window is covered or minimised.
  "--disable-backgrounding-occluded-windows",
  "--disable-renderer-backgrounding",
  "--disable-background-timer-throttling",
  `--js-flags=${SCRIPT_SWITCHES}`,
  `--disable-features=${UNUSED_FEATURES.join()}`,
  `--enable-features=${WANTED_FEATURES.join()}`,
];

/**
 * Prevents a browser on Windows from restarting itself, since the new process has no pipes. This happens if it was
 * started by an administrator (crbug.com/435410220), and with Edge if the system runs it in compatibility mode.
 */
const STAYS_ON_WINDOWS = ["--do-not-de-elevate", "--edge-skip-compat-layer-relaunch"];

const PREFERENCES = {
  // Each view is a frame of another site than its window, and would otherwise get no cookies.
  profile: { cookie_controls_mode: 0, password_manager_enabled: false },
  // Addresses can contain login codes, and those of in-memory sessions would also be recorded.
  history: { saving_disabled: true },
  // Otherwise, a page that can't load anything could still cause name look-ups and connections by preloading.
  net: { network_prediction_options: 2 },
  credentials_enable_service: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
  printing: { print_header_footer: false },
  translate: { enabled: false },
  download_bubble: { partial_view_enabled: false },
};

export function browserEnvironment(profileFolder: string, env = process.env): NodeJS.ProcessEnv {
  return {
    ...env,
    ...legibleFileNames(env),
    // A crash dump contains what the page has shown. By default, it would be stored together with those of the person's
    // own browser.
    BREAKPAD_DUMP_LOCATION: join(profileFolder, "Crash Reports"),
  };
}

/**
 * Changes the environment on Linux if its encoding isn't UTF-8. The browser uses this encoding for file names, so a
 * file with a Chinese name would have no name and no content in the page. The language is kept. A valid locale is kept
 * as well, since input methods depend on it.
 */
function legibleFileNames(env: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  if (process.platform !== "linux") return {};
  const { stdout } = spawnSync("locale", ["charmap"], { env, encoding: "utf8" });
  if (!stdout || stdout.trim() === "UTF-8") return {};
  // A single locale that isn't installed makes the browser ignore all of them, so the session's own ones are removed.
  return { LC_ALL: "C.UTF-8", LANGUAGE: env.LANGUAGE || env.LC_ALL || env.LC_MESSAGES || env.LANG };
}

/** The switches that are also needed when the browser is only started to open a window. */
export function sharedSwitches(profileFolder: string, settings: EngineSettings): string[] {
  // The sandbox doesn't work for root. The second switch hides the warning about the first one.
  const unsandboxed = settings.sandbox === false || process.getuid?.() === 0;
  return [
    `--user-data-dir=${profileFolder}`,
    ...STAYS_ON_WINDOWS,
    ...(unsandboxed ? ["--no-sandbox", "--test-type"] : []),
  ];
}

/** A headless browser's display would otherwise be smaller than any that people have. */
const HEADLESS = ["--headless", "--screen-info={1920x1080}", "--password-store=basic", "--use-mock-keychain"];

export function browserSwitches(profileFolder: string, settings: EngineSettings): string[] {
  return [
    ...ALWAYS,
    ...sharedSwitches(profileFolder, settings),
    ...proxySwitches(settings.proxy),
    ...(settings.headless ? HEADLESS : placeSwitches(settings.firstBounds)),
    ...(settings.remoteDebuggingPort === undefined ? [] : [`--remote-debugging-port=${settings.remoteDebuggingPort}`]),
    ...(settings.hardwareAcceleration === false ? ["--disable-gpu"] : []),
  ];
}

function proxySwitches(proxy: EngineSettings["proxy"]): string[] {
  if (!proxy) return [];
  if (proxy === "direct") return ["--no-proxy-server"];
  return [`--proxy-server=${proxy.server}`, `--proxy-bypass-list=${(proxy.bypass ?? []).join(";")}`];
}

function placeSwitches(bounds: Rectangle | undefined): string[] {
  if (!bounds) return [];
  const [x, y, width, height] = [bounds.x, bounds.y, bounds.width, bounds.height].map(Math.round);
  return [`--window-position=${x},${y}`, `--window-size=${width},${height}`];
}

/** Adds missing preferences to an existing profile. Others aren't changed. */
function withPreferences(earlier: Record<string, unknown>): Record<string, unknown> {
  const entries = Object.entries(PREFERENCES).map(([name, wanted]) => {
    const kept = earlier[name];
    return [name, typeof wanted === "object" && typeof kept === "object" ? { ...kept, ...wanted } : wanted];
  });
  return { ...earlier, ...Object.fromEntries(entries) };
}

/** Writes the preferences of a profile, even of one that an earlier version of the program has made. */
export function prepareProfile(profileFolder: string): void {
  const folder = join(profileFolder, "Default");
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const file = join(folder, "Preferences");
  const earlier = existsSync(file) ? readFileSync(file, "utf8") : "{}";
  try {
    const wanted = JSON.stringify(withPreferences(JSON.parse(earlier)));
    if (wanted !== earlier) writeFileSync(file, wanted);
  } catch {
    // The browser replaces a damaged file by a new one.
  }
}
