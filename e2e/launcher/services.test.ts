import { once } from "node:events";
import { readdirSync, readFileSync } from "node:fs";
import { type AddressInfo, createServer } from "node:net";
import { expect, onTestFinished, test } from "vitest";
import { openWorkbookBytes } from "../../xlsx-runtime/file/index.ts";
import { cellsOf } from "../../xlsx-runtime/testing/saves.ts";
import { smallWorkbook } from "../../xlsx-runtime/testing/small-workbook.ts";
import {
  answerDialog,
  freePort,
  type Home,
  type Launcher,
  pickPath,
  sidebarOf,
  startChat,
  startLauncher,
  startToSplash,
  workbookWithKeys,
} from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";
import { installInto } from "./installation.ts";
import { CAN_LIST_PROCESSES, processesOf } from "./processes.ts";

const onLinux = test.runIf(CAN_LIST_PROCESSES);
const NATIVE = ["--native-service-host"];
const MISCHIEF = { NODE_OPTIONS: `--import=${new URL("mischief.mjs", import.meta.url)}` };

const RECORDS = ".quorvel/run/windows";

/** The state of the page's connection to the services, as the page has reported it. */
async function connectionOf(app: Launcher): Promise<unknown> {
  const state = await app.invoke({ channel: "recovery.getState" });
  return state.ok && state.data.handshake?.socketState;
}

const readRecord = (home: Home, name: string) => JSON.parse(readFileSync(home.path(`${RECORDS}/${name}`), "utf8"));

async function quitLeavesNothing(app: Launcher): Promise<void> {
  expect(await app.quit()).toBe(0);
  await expect.poll(() => processesOf(app.program.home)).toEqual([]);
}

async function failsWith(code: string, home: Home, args: string[], env?: NodeJS.ProcessEnv): Promise<void> {
  const app = await startToSplash(home, { args, env: { ...MISCHIEF, ...env } });
  await app.logged("startup failure classified");
  await expect.poll(async () => app.page.getByRole("alert").textContent()).toContain(`错误码：${code}`);
  await quitLeavesNothing(app);
  expect(readRecord(home, "reliability-launcher.ndjson").causeCode).toBe(code);
}

onLinux.each(["QUORVEL_API_PORT", "TOVEL_PPTX_MCP_PORT"])("a busy %s is named on the splash page", async (setting) => {
  const stranger = createServer().listen(0, "127.0.0.1");
  onTestFinished(() => void stranger.close());
  await once(stranger, "listening");
  await failsWith("PORT_IN_USE", testHome(), [], { [setting]: String((stranger.address() as AddressInfo).port) });
});

onLinux("so is a missing script", async () => {
  const home = testHome();
  installInto(home);
  await failsWith("STARTUP_SCRIPT_MISSING", home, []);
});

onLinux("so is a backend that exits early", async () => {
  const home = testHome();
  home.write("exit-backend", "");
  await failsWith("LOCAL_SERVICES_EXITED", home, NATIVE);
});

test("a damaged database does not end the use of the program: it starts with a new one, and says so", async () => {
  const home = testHome();
  home.write(".quorvel/backend/store.db", "no database ".repeat(1000));
  const app = await startLauncher(home);
  await app.window.getByRole("dialog").getByText("store-damaged-").waitFor();
  await answerDialog(app.window, "确定");
  await expect.poll(() => readdirSync(home.path(".quorvel/backend"))).not.toContain("store-notice.json");
});

onLinux("so are three kills from outside, each of which leaves a snapshot", async () => {
  const home = testHome();
  home.write("kill-service-host", "");
  await failsWith("NATIVE_SERVICE_HOST_SUSPECTED_EXTERNAL_KILL", home, NATIVE);
  const incidents = readdirSync(home.path(RECORDS)).filter((name) => name.startsWith("incident-"));
  expect(incidents.map((name) => readRecord(home, name).incident.attempt).sort()).toEqual([1, 2, 3]);
});

onLinux(
  "a frozen backend is replaced under the open page; a killed host or backend, until it is given up",
  async () => {
    const home = testHome();
    // The ports are fixed, so that each new backend needs those of the previous one, as on people's machines.
    const ports = { QUORVEL_WEB_PORT: await freePort(), QUORVEL_API_PORT: await freePort() };
    const app = await startLauncher(home, { args: NATIVE, env: { ...MISCHIEF, ...ports } });
    // Only a page that was complete and connected before an outage goes on afterwards. Another one is loaded again.
    const pageConnected = () => expect.poll(() => connectionOf(app)).toBe("connected");
    await app.page.getByRole("region", { name: "灵感案例" }).waitFor();
    await pageConnected();
    await app.page.evaluate("window.wasNotReloaded = true");

    const { HostPid, ApiUrl } = app.services;
    const freeze = () => {
      const { ApiPid } = app.services;
      process.kill(ApiPid, "SIGSTOP");
      home.write("frozen-backend", String(ApiPid));
    };
    freeze();
    await app.logged("controlled backend recovery ready: api=");
    expect(app.services).toMatchObject({ HostPid, ApiUrl });
    expect(await app.page.evaluate("window.wasNotReloaded")).toBe(true);
    expect(await app.invoke({ channel: "login.requestCode" })).toMatchObject({ ok: true });
    await pageConnected();

    // A frozen backend doesn't notice that its host has ended, and keeps its ports.
    freeze();
    for (const [earlier, victim] of (["HostPid", "ApiPid"] as const).entries()) {
      process.kill(app.services[victim], "SIGKILL");
      await app.logged("watchdog restart ready", earlier + 1);
      await pageConnected();
    }
    expect(app.timesLogged("service host death classified: external-termination")).toBe(1);

    process.kill(app.services.ApiPid, "SIGKILL");
    await app.logged("backend watchdog gave up: restart budget exhausted");
    await app.page.getByText("本地服务已停止，且未能自动恢复").waitFor();
    await quitLeavesNothing(app);
  },
);

onLinux("a script's supervisor that is killed is replaced, and the person is back in their thread", async () => {
  const chat = await startChat(testHome(), MISCHIEF);
  const app = chat.launcher;
  await chat.ask("你好", { text: "还在这里" });
  const { threadId } = chat;
  const { HostPid } = app.services;
  process.kill(HostPid, "SIGKILL");
  await app.logged("watchdog restart ready");
  await chat.replies.getByText("还在这里").waitFor();
  expect(chat.threadId).toBe(threadId);
  expect(app.services.HostPid).not.toBe(HostPid);
  await quitLeavesNothing(app);
});

test("a restart of the services doesn't change text that people are writing", async () => {
  const home = testHome();
  const { page, window, launcher } = await startChat(home);
  const { keyboard } = window;
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  const name = page.getByRole("textbox", { name: "任务名称" });
  await sidebarOf(page).getByRole("link", { name: "定时任务" }).click();
  await button("新建任务").click();
  await name.fill("周一");
  process.kill(launcher.services.ApiPid, "SIGKILL");
  await launcher.logged("watchdog restart ready");
  await name.press("End");
  await keyboard.type("例会");
  await page.getByRole("textbox", { name: "任务内容" }).fill("汇总上周的工单");
  await button("创建").click();
  await page.getByRole("listitem").filter({ hasText: "周一例会" }).waitFor();

  const path = home.write("名单.xlsx", smallWorkbook([{ rows: '<row r="1"><c r="A1"><v>0</v></c></row>' }]));
  await sidebarOf(page).getByRole("link", { name: "新建会话" }).click();
  await button("打开文件…").click();
  await pickPath(window, path);
  await workbookWithKeys({ window }, "名单.xlsx");
  const restarts = launcher.timesLogged("watchdog restart ready");
  process.kill(launcher.services.ApiPid, "SIGKILL");
  let isBack = false;
  const back = launcher.logged("watchdog restart ready", restarts + 1).finally(() => {
    isBack = true;
  });
  const typed: Record<string, number> = {};
  for (let row = 1, left = 20; left > 0; row++) {
    typed[`A${row}`] = 100 + row;
    await keyboard.type(String(100 + row));
    await keyboard.press("Enter");
    if (isBack) left--;
  }
  await back;
  await keyboard.press("ControlOrMeta+s");
  await expect.poll(async () => cellsOf(await openWorkbookBytes(readFileSync(path), "a.xlsx"))).toEqual(typed);
});

test("a page that couldn't load a script during an outage of the services is loaded again afterwards", async () => {
  const app = await startLauncher(testHome());
  const { page } = app;
  const connection = () => connectionOf(app);
  await expect.poll(connection).toBe("connected");
  await page.evaluate("window.wasNotReloaded = true");
  process.kill(app.services.ApiPid, "SIGKILL");
  await expect.poll(connection).not.toBe("connected");
  // This is the event with which the bundler's loader reports a part that couldn't be loaded.
  await page.evaluate("dispatchEvent(new Event('vite:preloadError'))");
  // A locator that begins to search while the document is being replaced may never find anything.
  await expect.poll(() => app.page.evaluate("!window.wasNotReloaded && !!document.querySelector('aside')")).toBe(true);
});
