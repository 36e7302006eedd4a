import { expect, test } from "vitest";
import {
  changeSetting,
  offerFeatures,
  pickFromMenu,
  pickFromUserMenu,
  sidebarOf,
  startLauncher,
} from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";
import { askBackend, startThread } from "./behind-the-page.ts";

test("the conversation page keeps its theme over a reload, and is only available after a login", async () => {
  const { program, window, page } = await startLauncher(testHome());
  const desktop = (channel: string) =>
    page.evaluate<Record<string, string>>(`quorvelDesktop.invoke({ channel: "${channel}" }).then(({ data }) => data)`);
  const go = (path: string) => page.goto(new URL(path, page.url()).href);
  await sidebarOf(page).waitFor();
  await expect.poll(() => desktop("recovery.getState")).toMatchObject({ handshake: { complete: true } });

  const id = await startThread(page, "季度报告");
  await go(`/thread/${id}`);
  const heading = page.getByRole("heading", { name: "季度报告" });
  await heading.waitFor();

  // An expired session is renewed silently, and the same screen stays open.
  await askBackend(page, "logout", {});
  await expect.poll(() => askBackend(page, "loginState", {})).toMatchObject({ islogin: true });
  await heading.waitFor();

  // The page has the right colours before its script has run.
  await changeSetting(page, "主题", "深色");
  await page.locator("html[data-ui-theme=dark]").waitFor();
  await window.route("**/assets/index-*.js", (route) => route.fulfill({ contentType: "text/javascript" }), {
    times: 1,
  });
  await go("/models");
  expect(await page.evaluate("getComputedStyle(document.body).backgroundColor")).toBe("rgb(22, 24, 28)");

  // When a screen fails to render, it says so, and the failure is written to the launcher's log.
  const broken = { models: [{ name: "small", baseUrl: "nowhere", labels: [] }], keysPersist: true };
  await window.route("**/api/model-configs", (route) => route.fulfill({ json: broken }));
  await go("/models");
  await page.getByRole("heading", { name: "页面出错了" }).waitFor();
  await expect.poll(() => program.home.log).toContain("[RouteErrorBoundary]");
  await window.unrouteAll({ behavior: "wait" });

  // The editor's view gives way while a menu covers its slot.
  await offerFeatures(window, "cloudAccount");
  await go("/");
  await sidebarOf(page).waitFor();
  await page.evaluate(`document.querySelector("aside").setAttribute("data-native-surface-slot", "")`);
  const overlays = () =>
    page.evaluate(`pptxSurface.invoke({ kind: "release-overlay", overlayToken: "none" }).then(({ data }) => data)`);
  await sidebarOf(page).getByRole("button", { name: "用户菜单" }).click();
  await expect.poll(overlays).toMatchObject({ activeOverlayCount: 1 });
  await pickFromMenu(page, "回收站");
  await expect.poll(overlays).toMatchObject({ activeOverlayCount: 0 });

  // After logging out, the person isn't signed in again automatically. Only editions with accounts offer to log out.
  await pickFromUserMenu(page, "退出登录");
  await page.waitForURL("**/login");
  await window.unrouteAll({ behavior: "wait" });
  await go("/login/callback?code=made&state=up");
  await page.getByText("登录链接已失效").waitFor();
  await page.getByRole("button", { name: "重新登录" }).click();
  await page.getByRole("button", { name: "进入 Lumaro" }).waitFor();
  await expect(askBackend(page, "listThreads", {})).rejects.toThrow("UNAUTHENTICATED");

  // When a login callback arrives twice, its code is exchanged only once, and its token isn't stored where scripts
  // could read it.
  const exchanges: string[] = [];
  window.on("request", (request) => request.url().endsWith("/api/login/callback") && exchanges.push(request.url()));
  const callback = `/login/callback?${new URLSearchParams(await desktop("login.requestCode"))}`;
  for (const _ of [1, 2]) {
    await go(callback);
    await sidebarOf(page).getByRole("link", { name: "季度报告" }).waitFor();
  }
  expect(exchanges).toHaveLength(1);
  const session = (await window.context().cookies()).find(({ name }) => name === "qv_sid")?.value ?? "";
  expect(await page.evaluate("JSON.stringify([localStorage, sessionStorage, document.cookie])")).not.toContain(session);

  await changeSetting(page, "字体大小", "大");
  await expect.poll(() => desktop("fontScale.get")).toBe(1.15);

  // This comes last, because another launch can reach the page twice.
  program.launchAgain([`quorvel://notification?threadId=${id}`]);
  await heading.waitFor();
});
