/** The browser's command line, its environment and the preferences of its profile. */
import { spawnSync } from "node:child_process";
import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Rectangle } from "../base/rectangles.ts";

/** Settings of the web engine. They hold for all windows and sessions and cannot change once it runs. */
export interface EngineSettings {
  /** The browser's path; by default what `findBrowser` finds. */
  readonly browserPath?: string;
  /** Windows exist, lay out and paint, but not on a display. */
  readonly headless?: boolean;
  /** The proxy. By default the system's settings apply. */
  readonly proxy?: "direct" | { readonly server: string; readonly bypass?: readonly string[] };
  readonly hardwareAcceleration?: boolean;
  readonly sandbox?: boolean;
  /** Where each window appears before it moves to its own bounds, as its blank first picture is seen there. */
  readonly firstBounds?: Rectangle;
  /**
   * Decides on an address whose certificate the system doesn't trust. Without it, none is accepted. The browser then
   * remembers that certificate for the whole host, and asks again when it gets another.
   */
  readonly acceptsCertificate?: (address: string) => boolean | Promise<boolean>;
  /** Lets every local program drive the pages. With 0 the browser picks one, and writes it to `DevToolsActivePort`. */
  readonly remoteDebuggingPort?: number;
}

const UNUSED_FEATURES = [
  "Translate",
  "MediaRouter",
  "OptimizationHints",
  "OverscrollHistoryNavigation",
  "HttpsUpgrades",
  // No window has an address bar, yet its pop-ups would be loaded ahead, at more cost than the program's own page.
  "WebUIOmniboxPopup",
  "WebUIOmniboxAimPopup",
  "PreloadTopChromeWebUI",
  // This feature overrides --disable-renderer-backgrounding: on a busy computer a hidden view would hardly get to
  // answer.
  "PMProcessPriorityPolicy",
  // This feature asks the maker's server for the time.
  "NetworkTimeServiceQuerying",
  // On Windows connections, to our own services too, now and then find no port with it (crbug.com/572515601).
  "TcpPortRandomizationWin",
  // Edge would have the user sign in before it shows anything.
  "msForceBrowserSignIn",
];

const WANTED_FEATURES = [
  // Otherwise a cookie belongs to every port of its host, and on a loopback address those are other programs and other
  // people.
  "EnablePortBoundCookies",
  "EnableSchemeBoundCookies",
  // Otherwise the browser only learns from a shell's headers that it needs a process of its own, and has started
  // another one.
  "OriginKeyedProcessesByDefault",
];

/** The browser refuses this port, so what it is told to look for there is never asked of anybody. */
const NOWHERE = "http://127.0.0.1:1";

/** For pages of large scripts. */
export const SCRIPT_SWITCHES = [
  // Otherwise the first error or refusal in a script makes the browser parse all of it again to find the position.
  "--no-enable-lazy-source-positions",
  // In MB. The room for new objects otherwise begins so small that opening a workbook fills it dozens of times, and each
  // time the browser copies what is still in use: a quarter of all work until then.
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
  // This disables the components that the browser would download at once, and the list of accounts that might be signed
  // in with its maker. The plain switch for the latter's address would show a warning bar.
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
  // Timers keep their rate, and pages can be captured, while a window is covered or minimised.
  "--disable-backgrounding-occluded-windows",
  "--disable-renderer-backgrounding",
  "--disable-background-timer-throttling",
  `--js-flags=${SCRIPT_SWITCHES}`,
  `--disable-features=${UNUSED_FEATURES.join()}`,
  `--enable-features=${WANTED_FEATURES.join()}`,
];

/**
 * Keeps a browser on Windows from restarting itself in place of the process that we started. The new one has no pipes.
 * This happens if it was started by an administrator (crbug.com/435410220), and with Edge if the system runs it in a
 * compatibility mode.
 */
const STAYS_ON_WINDOWS = ["--do-not-de-elevate", "--edge-skip-compat-layer-relaunch"];

const PREFERENCES = {
  // Every view is a frame of another site than its window, and would otherwise get no cookies.
  profile: { cookie_controls_mode: 0, password_manager_enabled: false },
  // Addresses hold sign-in codes, and those of in-memory sessions would be recorded too.
  history: { saving_disabled: true },
  // Otherwise a page that may load nothing can still cause name look-ups and connections, by asking for them in
  // advance.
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
    // A dump holds what the page showed. By default it would join those of the user's own browser.
    BREAKPAD_DUMP_LOCATION: join(profileFolder, "Crash Reports"),
  };
}

/**
 * On Linux the browser reads file names in the session's encoding. Where that isn't UTF-8, because no locale is set or
 * the one that is set isn't installed, a file with a Chinese name would reach the page nameless and empty. The language
 * stays. A session that works keeps its locale, by which input methods go.
 */
function legibleFileNames(env: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  if (process.platform !== "linux") return {};
  const { stdout } = spawnSync("locale", ["charmap"], { env, encoding: "utf8" });
  if (!stdout || stdout.trim() === "UTF-8") return {};
  // One locale that isn't installed makes the browser do without all of them, so none of the session's may remain.
  return { LC_ALL: "C.UTF-8", LANGUAGE: env.LANGUAGE || env.LC_ALL || env.LC_MESSAGES || env.LANG };
}

/** The switches for both the browser and a later start of it that only asks for a window. */
export function sharedSwitches(profileFolder: string, settings: EngineSettings): string[] {
  // The sandbox refuses to run as root. The second switch hides the warning bar about the first.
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

/** Adds missing preferences to an earlier profile, whose own stay. */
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
    // The browser sets a damaged file aside, and begins a new one.
  }
}
