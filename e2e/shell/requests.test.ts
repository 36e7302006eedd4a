import { existsSync, readFileSync } from "node:fs";
import { encode } from "fast-png";
import { expect, test } from "vitest";
import { serve } from "../../packages/desktop/testing/test-server.ts";
import { DESKTOP_REQUESTS, type DesktopMethod } from "../../shared/desktop/index.ts";
import { answerDialog, sidebarOf, startLauncher, until } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";
import { standInTools } from "./tools.ts";

const PNG = Buffer.from(encode({ width: 2, height: 1, data: Uint8Array.of(1, 2, 3, 255, 4, 5, 6, 255) }));
const dataUrl = (bytes: Buffer) => `data:image/png;base64,${bytes.toString("base64")}`;
const done = { ok: true };
const gives = (data: unknown) => ({ ok: true, data });
const refused = (code: string) => ({ ok: false, code });

/** The requests in order, since later ones read what earlier ones have written. */
const CALLS: [DesktopMethod, payload: unknown, result: object][] = [
  ["app.ping", { anything: 1 }, gives("pong")],
  ["app.getStartupState", undefined, gives({ phase: "READY" })],
  ["app.listenersReady", undefined, done],
  ["login.requestCode", undefined, gives({ code: expect.any(String) })],
  ["window.bringToFront", undefined, done],
  ["window.getState", undefined, gives({ isMinimized: false, bounds: { width: expect.any(Number) } })],
  ["window.openIncognito", { url: "" }, refused("INVALID_PAYLOAD")],
  ["window.openIncognito", { url: "https://example.com/login?ticket=SECRET" }, done],
  ["notification.show", { title: "完成", force: true }, done],
  ["closeAction.get", undefined, gives("ask")],
  ["closeAction.set", { value: "minimize" }, done],
  ["closeAction.get", undefined, gives("minimize")],
  ["fontScale.set", { value: "1.2" }, refused("INVALID_PAYLOAD")],
  ["fontScale.set", { value: 1.2 }, gives(1.15)],
  ["fontScale.get", undefined, gives(1.15)],
  ["autoStart.get", undefined, gives({ enabled: false })],
  ["autoStart.set", { enabled: true }, gives({ enabled: true })],
  ["preventSleep.enable", undefined, gives({ enabled: true })],
  ["preventSleep.get", undefined, gives({ enabled: true })],
  ["preventSleep.disable", undefined, gives({ enabled: false })],
  ["image.copyPng", { dataUrl: dataUrl(PNG.subarray(0, 30)) }, refused("INVALID_PAYLOAD")],
  ["image.copyPng", { dataUrl: dataUrl(PNG) }, done],
  ["image.savePng", { dataUrl: "data:image/jpeg;base64,AAAA" }, refused("INVALID_PAYLOAD")],
  ["clipboard.writeText", { text: "文字" }, done],
  ["clipboard.readText", undefined, gives({ text: "文字" })],
  ["diagnostics.log", { kind: "blank-root", label: "8s" }, done],
  ["diagnostics.captureWindow", undefined, gives(expect.stringMatching(/^iVBORw0KGgo/))],
  ["diagnostics.getSystemInfo", undefined, gives({ platform: "linux", diskUsage: null })],
  ["microphone.openSettings", undefined, refused("UNSUPPORTED_PLATFORM")],
  ["microphone.requestAccess", undefined, gives({ granted: false, status: "unknown" })],
  ["speech.getCapabilities", undefined, gives({ supported: false, nativeEngine: false })],
  ["speech.start", { sessionId: "s" }, refused("INVALID_PAYLOAD")],
  ["speech.start", { sessionId: "s", language: "zh-CN" }, gives({ supported: false, nativeEngine: false })],
  ["speech.stop", { sessionId: "s" }, done],
  ["pptx.open", { path: "/etc/passwd" }, refused("INVALID_PAYLOAD")],
  ["pyxant.detect", undefined, gives({ installed: true, hasDownload: true })],
  ["pyxant.launch", { installed: "no" }, done],
  ["pyxant.launch", { installed: false }, done],
  ["sites.localThumbnail", { appId: "../".repeat(12), userId: "u" }, { message: "Invalid site ID" }],
  [
    "sites.localThumbnail",
    { appId: "-".repeat(36), userId: "u" },
    { message: expect.stringMatching(/failed \(4\d\d\)/) },
  ],
  ["officeAddin.getStatus", undefined, gives({ status: "unavailable" })],
  ["officeAddin.restartExcel", undefined, gives({ succeeded: false, errorCode: "EXCEL_LAUNCH_FAILED" })],
  ["recovery.getState", undefined, gives({ phase: "RUNNING", rendererGeneration: 0 })],
  ["recovery.handshake", { generation: 7 }, gives({ accepted: false })],
  ["recovery.acknowledgeResume", { desktopRecoveryId: "none", outcome: "failed" }, gives({ accepted: false })],
];

test.runIf(process.platform === "linux")(
  "the conversation page's requests are answered, and nobody else's",
  async () => {
    const home = testHome();
    const tools = standInTools(home);
    home.write(".local/bin/pyxant", "");
    const launcher = await startLauncher(home, {
      env: { ...tools.env, PYXANT_DOWNLOAD_URL: "https://example.com/ide" },
    });
    const { window, page, program } = launcher;
    await sidebarOf(page).waitFor();
    await launcher.logged("renderer recovery acknowledged");

    for (const [channel, payload, expected] of CALLS) {
      const result = await page.evaluate<{ data?: unknown; ok: boolean }>(
        `quorvelDesktop.invoke(${JSON.stringify({ channel, payload })})`,
      );
      expect(result, channel).toMatchObject(expected);
      if (result.ok) DESKTOP_REQUESTS[channel].data.parse(result.data);
    }
    for (const call of [
      "google-chrome --incognito https://example.com/login?",
      "open pyxant://",
      "open https://example.com/ide",
    ]) {
      await expect.poll(tools.started).toContain(call);
    }
    expect(readFileSync(home.path("autostart/lumaro.desktop"), "utf8")).toMatch(/^Exec=.* .*entry\.js"?$/m);

    const save = () =>
      launcher.invoke({ channel: "image.savePng", payload: { dataUrl: dataUrl(PNG), filename: "..\\图" } });
    const cancelled = save();
    expect(await window.getByLabel("文件名").inputValue()).toBe("图.png");
    await answerDialog(window, "取消");
    expect([await cancelled, existsSync(home.path("图.png"))]).toEqual([gives({ cancelled: true }), false]);
    await window.getByRole("dialog").waitFor({ state: "hidden" });
    const saved = save();
    await answerDialog(window, "保存");
    expect([await saved, readFileSync(home.path("图.png"))]).toEqual([gives({ cancelled: false }), PNG]);

    // Errors in the page are logged once, and without the query of their addresses.
    await page.evaluate(`for (const text of ["twice", "twice", "last"]) console.error("said", text)`);
    expect(
      await page.evaluate(`fetch("/assets/missing.js?ticket=SECRET", { method: "POST" }).then(({ ok }) => ok)`),
    ).toBe(false);
    await launcher.logged("/assets/missing.js status=4");
    await expect.poll(() => launcher.log.match(/ERROR \| web-console \| \[console-error\] said \w+/g)).toHaveLength(2);
    expect(launcher.log).not.toContain("SECRET");

    const stranger = await serve((_, response) => response.setHeader("Content-Type", "text/html").end("<p>stranger"));
    const opened = window.context().waitForEvent("page");
    await page.evaluate(`void open("about:blank", "", "popup")`);
    const popup = await opened;
    await popup.goto(stranger);
    expect(await popup.evaluate("typeof quorvelDesktop")).toBe("undefined");
    await popup.close();
    await page.evaluate(`void setTimeout(() => location.assign("${stranger}"))`);
    const shown = await until("the stranger's page", () =>
      window.frames().find((frame) => frame.url().startsWith(stranger)),
    );
    await shown.getByText("stranger").waitFor();
    expect(await shown.evaluate("typeof quorvelDesktop")).toBe("undefined");
    expect(program.process.exitCode).toBeNull();
  },
);
