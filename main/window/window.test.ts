import { EventEmitter } from "node:events";
import { LoadError } from "@quorvel/desktop";
import { expect, onTestFinished, test, vi } from "vitest";
import { isAllowedNavigationUrl } from "./allow-list.ts";
import { FrontendLoader, type LoadingWindow } from "./frontend-loader.ts";
import { clampToWorkArea, isBoundsVisible } from "./geometry.ts";
import { resolveDesktopWindowMode } from "./window-mode.ts";

const FRONTEND = "https://127.0.0.1:3003/";
const rect = (x: number, y: number, width: number, height: number) => ({ x, y, width, height });

test.each([
  ["ftp://localhost:9/", "", true],
  ["https://127.0.0.2/", "", false],
  ["https://id.account.example/", "", true],
  ["https://account.example/", "", false],
  ["https://a.b.example/", "x.example; B.Example", true],
  ["https://b.example/", "x.example b.example", true],
  ["https://ab.example/", "b.example", false],
  ["https://anything.example/", "x.example,*", true],
  ["no address", "*", false],
])("going to %s with the list %j is allowed: %s", (url, list, isAllowed) => {
  expect(isAllowedNavigationUrl(url, { account: "account.example" }, { WEBVIEW_ALLOWED_DOMAINS: list })).toBe(
    isAllowed,
  );
});

test.each([
  [rect(100, 50, 2000, 1400), rect(0, 0, 1920, 1040), rect(100, 50, 1920, 1040)],
  [rect(0, 0, 300, 900), rect(0, 0, 1024, 600), rect(0, 0, 800, 600)],
  [rect(5000, -970, 1440, 900), rect(1920, 30, 1920, 1040), rect(3740, -770, 1440, 900)],
])("%j is fitted into %j", (bounds, area, fitted) => {
  expect(clampToWorkArea(bounds, area)).toEqual(fitted);
});

test("a window is within reach when one display has enough of it on both axes", () => {
  const areas = [rect(0, 0, 1920, 1040), rect(1920, 0, 1280, 700)];
  const places = [rect(1860, 800, 900, 700), rect(1860, 500, 900, 700)];
  expect(places.map((place) => isBoundsVisible(place, areas))).toEqual([false, true]);
});

test.each([
  [false, " Hidden ", "hidden"],
  [false, "fullscreen", "default"],
  [true, "hidden", "default"],
])("packaged: %s, the window mode %j is %s", (packaged, value, mode) => {
  expect(resolveDesktopWindowMode({ packaged }, { QUORVEL_DESKTOP_WINDOW_MODE: value })).toBe(mode);
});

/**
 * A loader with a page whose loads have the result `page.failure`. `story` lists the events of the page and the
 * observer.
 */
function scriptedLoader() {
  vi.useFakeTimers({ now: 0 });
  onTestFinished(() => void vi.useRealTimers());
  const events = new EventEmitter();
  const story: string[] = [];
  const go = async (how: string, url: string) => {
    story.push(`${how} at ${Date.now()}`);
    const error = page.failure && new LoadError(page.failure, url);
    events.emit(error ? "load-failed" : "load-finished", error);
    if (error) throw error;
  };
  const page = {
    url: FRONTEND,
    failure: "",
    isLoading: false,
    isCrashed: false,
    on(name: string, listener: () => void) {
      events.on(name, listener);
      return () => void events.off(name, listener);
    },
    load: (url: string) => go("load", url),
    reload: (): Promise<void> => go("reload", page.url),
  };
  const loader = new FrontendLoader({});
  loader.attach({ page, isDestroyed: false, state: "normal", setState: async () => {} } as LoadingWindow);
  loader.observer = {
    onLoadFailure() {},
    onLoadFinished() {},
    onRendererGone() {},
    onRecoveryBudgetExhausted: (source) => story.push(`spent: ${source}`),
  };
  const crash = async () => {
    events.emit("renderer-gone", { reason: "crashed", exitCode: 1 });
    await vi.runAllTimersAsync();
  };
  return { loader, page, story, crash, finish: () => events.emit("load-finished") };
}

test("a failed load is repeated three times, and the wait ends as soon as the page is there in any way", async () => {
  const { loader, page, story, finish } = scriptedLoader();
  page.failure = "ERR_CONNECTION_REFUSED";
  const loaded = loader.loadFrontend(FRONTEND).then(() => story.push("loaded"));
  await vi.runAllTimersAsync();
  page.url = "file:///recovery/index.html";
  finish();
  page.url = FRONTEND;
  page.failure = "";
  loader.manualReloadFromRecoveryPage("recovery-page-retry");
  await loaded;
  const tries = ["load at 0", "load at 1500", "load at 4500", "load at 9000"];
  expect(story).toEqual([...tries, "spent: initial-load", "load at 9000", "loaded"]);
});

test("a load that the page has replaced isn't a failure, unless the window shows a file", async () => {
  const { loader, page, story } = scriptedLoader();
  page.failure = "ERR_ABORTED";
  await loader.loadFrontend(FRONTEND);
  page.url = "file:///splash/index.html";
  await expect(loader.loadFrontend(FRONTEND)).rejects.toThrow("ERR_ABORTED");
  await vi.runAllTimersAsync();
  expect(story).toEqual(["load at 0", "load at 0"]);
});

test("a retry does not undo the load of a newer address", async () => {
  const { loader, page, story } = scriptedLoader();
  page.failure = "ERR_CONNECTION_REFUSED";
  const first = loader.loadFrontend(FRONTEND);
  page.failure = "ERR_ABORTED";
  await loader.loadFrontend("https://127.0.0.1:4000/");
  await first;
  await vi.runAllTimersAsync();
  expect(story).toEqual(["load at 0", "load at 0"]);
});

test.each([
  [`${FRONTEND}thread/t1?a=b#c`, "/thread/t1"],
  [`${FRONTEND}/example.com/`, "//example.com/"],
  [`${FRONTEND}login/callback?code=spent`, "/"],
  ["https://login.example.com/account", "/"],
  ["file:///recovery/index.html", "/"],
])("when the services restart on another port under %s, the window goes to %s", async (shown, route) => {
  const { loader, page } = scriptedLoader();
  await loader.loadFrontend(FRONTEND);
  page.url = shown;
  const load = vi.spyOn(page, "load");
  await loader.loadFrontend("https://127.0.0.1:4000/");
  expect(load.mock.calls).toEqual([[`https://127.0.0.1:4000${route}`]]);
});

test("a crashed page is reloaded twice, and only its confirmation allows further reloads", async () => {
  const { loader, story, crash } = scriptedLoader();
  for (let count = 0; count < 3; count++) await crash();
  expect(loader.reloadMainWindowForRecovery("blank-screen")).toBe(false);
  loader.acknowledgeRendererRecovery();
  await crash();
  expect(story).toEqual(["reload at 1500", "reload at 4500", "spent: renderer-crash", "reload at 6000"]);
});

test("an aborted reload without a replacement counts as another crash", async () => {
  const { page, story, crash } = scriptedLoader();
  page.failure = "ERR_ABORTED";
  await crash();
  expect(story).toEqual(["reload at 1500", "reload at 4500", "spent: renderer-crash"]);
});
