import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { serve } from "../../packages/desktop/testing/test-server.ts";
import type { DesktopPayload } from "../../shared/desktop/index.ts";
import { ended } from "../../shared/index.ts";
import { sidebarOf, startLauncher, until } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";
import { trustedCertificate } from "../driver/trusted-site.ts";
import { listenIn } from "./page-events.ts";
import { standInTools } from "./tools.ts";

const rect = { x: 400.4, y: 100, width: 399.5, height: 300 };

/** Starts a website, whose host name differs from that of the conversation page. */
async function startSite(how: Parameters<typeof serve>[1], requests: string[] = []): Promise<string> {
  const origin = await serve(({ url = "", headers }, response) => {
    requests.push(`${url} ${headers["x-tessary-appid"]} ${headers.cookie}`);
    if (url === "/away") return void response.writeHead(302, { Location: "http://example.com/" }).end();
    if (url.includes("ticket")) response.setHeader("Set-Cookie", "docs=1; Secure; SameSite=None");
    response.setHeader("Content-Type", "text/html; charset=utf-8");
    response.end(`<title>${url} - Sornel 云文档</title><h1>${url}</h1>`);
  }, how);
  return origin.replace("127.0.0.1", "localhost");
}

async function frameAt(window: Page, url: string) {
  const frame = await until(url, () => window.frames().find((each) => each.url() === url));
  await frame.locator("h1").waitFor({ state: "attached" });
  return frame;
}

/** The positions of the site's visible views. */
async function shownViews(window: Page) {
  const views = window.frames().filter((frame) => frame.url().includes("//localhost:"));
  const places = views.map(async (view) =>
    (await view.frameElement()).evaluate((frame: HTMLElement) => {
      const { x, y, width, height } = frame.getBoundingClientRect();
      return frame.checkVisibility({ visibilityProperty: true }) ? [[x, y, width, height]] : [];
    }),
  );
  return (await Promise.all(places)).flat();
}

test("eight browser tabs follow the font scale, refuse unsafe addresses and end with the page", async () => {
  const site = await startSite("http");
  const launcher = await startLauncher(testHome());
  const { window } = launcher;
  await sidebarOf(launcher.page).waitFor();
  const events = await listenIn(launcher);
  const open = (number: number, url = `${site}/${number}`) =>
    launcher.invoke({ channel: "browser.open", payload: { tabId: `browser-${number}`, url, rect } });
  const run = (command: DesktopPayload<"browser.command">["command"], url?: string, tabId = "browser-8") =>
    launcher.invoke({ channel: "browser.command", payload: { tabId, command, url } });
  const state = async () =>
    Object.assign({}, ...(await events()).filter((event) => "tabId" in event && event.tabId === "browser-8"));
  const tabCount = () => window.frames().filter((frame) => frame.url().startsWith(site)).length;

  expect(await open(1, "file:///etc/passwd")).toMatchObject({ code: "BROWSER_OPEN_FAILED" });
  for (let number = 1; number <= 8; number++) expect(await open(number)).toEqual({ ok: true });
  expect(await open(9)).toMatchObject({ message: "browser tab limit reached" });
  await expect.poll(tabCount).toBe(8);
  await expect.poll(() => shownViews(window)).toEqual([[400, 100, 400, 300]]);
  await launcher.invoke({ channel: "fontScale.set", payload: { value: 1.15 } });
  await expect.poll(() => shownViews(window)).toEqual([[460, 115, 459, 345]]);
  await launcher.invoke({ channel: "browser.setBounds", payload: { tabId: "browser-8", rect: { ...rect, y: 200 } } });
  await expect.poll(() => shownViews(window)).toEqual([[460, 230, 459, 345]]);
  await launcher.invoke({ channel: "browser.setVisible", payload: { visible: false } });
  await expect.poll(() => shownViews(window)).toEqual([]);
  await launcher.invoke({ channel: "browser.setVisible", payload: { visible: true } });

  const tab = await frameAt(window, `${site}/8`);
  expect(await tab.evaluate("typeof quorvelDesktop")).toBe("undefined");
  await tab.evaluate(`location.assign("http://example.com/")`);
  await expect.poll(state).toMatchObject({ error: "已阻止不安全的页面跳转" });
  await tab.evaluate(`void open("http://example.com/")`);
  await expect.poll(state).toMatchObject({ error: "已阻止不安全的弹窗地址" });
  await tab.evaluate(`void setTimeout(() => open("/linked"))`);
  await expect.poll(state).toMatchObject({ url: `${site}/linked`, error: null, loading: false, canGoBack: true });
  await run("back");
  await expect
    .poll(state)
    .toMatchObject({ url: `${site}/8`, title: "/8 - Sornel 云文档", loading: false, canGoForward: true });
  await run("navigate", `${site}/away`);
  await expect.poll(state).toMatchObject({ error: "已阻止不安全的页面跳转", loading: false });
  expect(await run("navigate", "javascript:1")).toMatchObject({ message: "refused unsafe browser URL" });
  expect(await run("reload", undefined, "browser-1")).toMatchObject({ message: "inactive browser tab" });

  await launcher.invoke({ channel: "browser.close", payload: { tabId: "browser-8" } });
  expect(await open(9)).toEqual({ ok: true });
  await launcher.invoke({ channel: "browser.closeAll" });
  await expect.poll(tabCount).toBe(0);
  await open(1);
  await expect.poll(tabCount).toBe(1);
  await launcher.page.evaluate("void setTimeout(() => location.reload())");
  await expect.poll(tabCount).toBe(0);
});

test.runIf(process.platform === "linux")(
  "a ticket signs the cloud-document view in, until its session is reset",
  async () => {
    const requests: string[] = [];
    const home = testHome();
    const site = await startSite(await trustedCertificate(home), requests);
    const tools = standInTools(home);
    const launcher = await startLauncher(home, {
      env: { ...tools.env, TESSARY_BASE_URL: site, TESSARY_APP_ID: "app7" },
    });
    const { window } = launcher;
    await sidebarOf(launcher.page).waitFor();
    const events = await listenIn(launcher);
    const open = (url: string) => launcher.invoke({ channel: "tessary.open", payload: { url, rect } });
    const isReady = async () => launcher.invoke({ channel: "tessary.getSessionReady" });

    expect(await open("https://example.com/?ticket=SECRET")).toMatchObject({ code: "TESSARY_OPEN_FAILED" });
    const signIn = `${site}/in?ticket=SECRET`;
    await open(signIn);
    await expect.poll(events).toContainEqual({ type: "tessary-state", state: "ready" });
    expect(await isReady()).toMatchObject({ data: { sessionReady: true } });
    await launcher.invoke({ channel: "tessary.setBounds", payload: { ...rect, x: 500 } });
    await expect.poll(() => shownViews(window)).toEqual([[500, 100, 400, 300]]);
    expect(await launcher.invoke({ channel: "tessary.capture" })).toMatchObject({
      data: expect.stringMatching(/^data:image\/png/),
    });

    const view = await frameAt(window, signIn);
    const answers = await view.evaluate(
      `Promise.all([["ping", 7], ["reload"], [""], ["constructor"]].map((call) => tessaryBridge.invoke(...call)))`,
    );
    expect(answers).toMatchObject([
      { data: { echo: 7 } },
      { ok: true },
      { code: "INVALID_ACTION" },
      { code: "unknown-action" },
    ]);
    expect(await view.evaluate("[tessaryHost, typeof quorvelDesktop]")).toEqual(["DESKTOP", "undefined"]);
    await expect.poll(events).toContainEqual({ type: "tessary-reload-requested", currentUrl: signIn });
    await view.evaluate(`void open("https://example.com/help")`);
    await expect.poll(tools.started).toContain("xdg-open https://example.com/help");
    await view.evaluate(`void open("/child")`);
    const child = await until("the child window", () =>
      launcher.program.windows.find((each) => each.url().endsWith("/child")),
    );
    await expect.poll(() => child.title()).toBe("/child");
    await child.close();

    await launcher.invoke({ channel: "tessary.setVisible", payload: { visible: false } });
    await expect.poll(() => shownViews(window)).toEqual([]);
    await launcher.invoke({ channel: "tessary.close" });
    await open(`${site}/document`);
    await expect.poll(() => requests).toContain("/document app7 docs=1");
    await launcher.invoke({ channel: "tessary.close", payload: { clearSession: true } });
    expect(await isReady()).toMatchObject({ data: { sessionReady: false } });
    await open(`${site}/afterwards`);
    await expect.poll(() => requests).toContain("/afterwards app7 undefined");
    expect(launcher.log).not.toContain("SECRET");

    // The program may exit before it has answered.
    await ended(launcher.invoke({ channel: "window.quit" }));
    expect(await launcher.program.exited).toBe(0);
  },
);
