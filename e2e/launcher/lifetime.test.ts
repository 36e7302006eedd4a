import { readdirSync, readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { probeGet } from "../../main/services/index.ts";
import {
  answerDialog,
  nextEditor,
  pressClose,
  resizeWindow,
  START_PATIENCE_MS,
  sidebarOf,
  startLauncher,
  startToSplash,
  until,
} from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";
import {
  deckSaying,
  homeWithoutAutosave,
  locksIn,
  setText,
  shown,
  textInFile,
} from "../slides-host/behind-the-page.ts";
import { browserOf, CAN_LIST_PROCESSES, FREE_PORTS, launch, processesOf, supervisorOf } from "./processes.ts";

const onLinux = test.runIf(CAN_LIST_PROCESSES);
const READY = "Phase 1b-iii ready";

async function withUnsavedDeck() {
  const home = homeWithoutAutosave();
  const path = home.write("deck.pptx", deckSaying("Original"));
  const app = await startLauncher(home, { args: ["deck.pptx"], env: { QUORVEL_PPTX_SURFACE_MODE: "native-window" } });
  const editor = await nextEditor(app.program, path);
  await setText(editor, "Unsaved");
  return { home, path, app, editor };
}

onLinux("both profiles reach the conversation page, and a quit leaves nothing but the window's size", async () => {
  const home = testHome();
  for (const profile of ["powershell", "native"]) {
    const app = await startToSplash(home, { args: [`--${profile}-service-host`] });
    await app.ready();
    await sidebarOf(app.page).waitFor();
    expect(app.log).toContain(`service_host_profile=${profile} source=cli:${profile}`);
    expect(await app.invoke({ channel: "app.getStartupState" })).toMatchObject({ data: { phase: "READY" } });
    // The size is changed during the first start, and must be restored at the second. It fits every display.
    if (profile === "powershell") await resizeWindow(app.window, 800, 640);
    await expect
      .poll(() => app.invoke({ channel: "window.getState" }))
      .toMatchObject({ data: { bounds: { width: 800 } } });

    const { FrontendUrl, ApiUrl } = app.services;
    expect(await app.quit()).toBe(0);
    await expect.poll(() => processesOf(home)).toEqual([]);
    expect(readdirSync(home.path("run")).filter((name) => name !== "runtime-state.json")).toEqual([]);
    for (const url of [FrontendUrl, ApiUrl]) expect((await probeGet(url, 5000)).ok).toBe(false);
  }
});

onLinux("a quit with an unsaved deck asks; cancelled, it leaves all working and no restart behind", async () => {
  const { home, path, app, editor } = await withUnsavedDeck();
  await app.invoke({ channel: "window.restart" });
  await app.window.getByText("有 1 个演示文稿尚未保存。").waitFor();
  app.program.launchAgain([]);
  await app.logged("relaunch queued");
  await answerDialog(app.window, "取消");
  await app.logged("upgrade mode cleared");
  await expect.poll(() => setText(editor, "Later").then(() => shown(editor), String)).toContain("Later");
  expect(await app.invoke({ channel: "login.requestCode" })).toMatchObject({ ok: true });
  expect(textInFile(path)).toBe("Original");

  app.program.requestQuit();
  await answerDialog(app.window, "全部保存");
  expect([await app.program.exited, textInFile(path), locksIn(home)]).toEqual([0, "Later", []]);
  expect(app.log).not.toMatch(/restart armed|relaunching/);
  await expect.poll(() => processesOf(home)).toEqual([]);
});

onLinux.each(["at work", "while a quit is asking"])(
  "when the browser dies %s, the program ends with its services, and the next start offers the work",
  async (when) => {
    const { home, path, app } = await withUnsavedDeck();
    if (when !== "at work") {
      app.program.requestQuit();
      await app.window.getByRole("dialog").waitFor();
    }
    process.kill(browserOf(home)!, "SIGKILL");
    expect([await app.program.exited, textInFile(path), locksIn(home)]).toEqual([1, "Original", []]);
    await expect.poll(() => processesOf(home)).toEqual([]);

    const { program } = await startLauncher(home);
    const offers = () => Promise.all(program.windows.map((window) => window.getByText("deck.pptx").count()));
    await expect.poll(offers).toContain(1);
  },
);

onLinux("when the terminal closes, the program ends without a question, and keeps the work", async () => {
  const { home, path, app } = await withUnsavedDeck();
  app.program.process.kill("SIGHUP");
  expect([await app.program.exited, textInFile(path), locksIn(home)]).toEqual([1, "Original", []]);
  expect(app.log).toContain("the terminal has closed");
  await expect.poll(() => processesOf(home)).toEqual([]);
  const { program } = await startLauncher(home);
  const offers = () => Promise.all(program.windows.map((window) => window.getByText("deck.pptx").count()));
  await expect.poll(offers).toContain(1);
});

const START_PHASES = ["services host spawned", "main window created", "loading frontend URL", READY];

onLinux.each(["main process", "browser"])(
  "if the %s is killed in any phase, no process is left, and the next start is READY",
  async (victim) => {
    const home = testHome();
    for (const phase of START_PHASES) {
      const earlier = home.log.length;
      const program = launch(home);
      await until(phase, () => home.log.includes(phase, earlier), START_PATIENCE_MS);
      if (victim === "browser") process.kill(await until("the browser", () => browserOf(home)), "SIGKILL");
      else program.process.kill("SIGKILL");
      await expect.poll(() => processesOf(home), { message: phase }).toEqual([]);
    }
    expect(await (await startLauncher(home)).quit()).toBe(0);
  },
);

onLinux("if the supervisor is killed in any phase, a quit leaves no process, and the next start is READY", async () => {
  const home = testHome();
  for (const phase of START_PHASES) {
    const earlier = home.log.length;
    const program = launch(home);
    await until(phase, () => home.log.includes(phase, earlier), START_PATIENCE_MS);
    process.kill(await until("the supervisor", () => supervisorOf(home)), "SIGKILL");
    // Before READY, killing the supervisor ends the start. After it, a recovery begins, which the quit must
    // interrupt.
    await until("its end", () => /startup failed|service host exited/.test(home.log.slice(earlier)));
    program.requestQuit();
    expect(await program.exited, phase).toBe(0);
    await expect.poll(() => processesOf(home), { message: phase }).toEqual([]);
  }
  expect(await (await startLauncher(home)).quit()).toBe(0);
});

test("the first window can be closed as soon as it appears, and the program then quits", async () => {
  const home = testHome();
  const program = await home.start({ env: FREE_PORTS });
  await pressClose(
    await until("the window", () => program.windows.find((one) => one.url().includes("//127.0.0.1:1/"))),
  );
  expect(await program.exited).toBe(0);
  if (CAN_LIST_PROCESSES) await expect.poll(() => processesOf(home)).toEqual([]);
});

test("a failed start says why on the splash page, and closing the window then quits", async () => {
  const env = { QUORVEL_DESKTOP_DEV_FRONTEND_URL: "https://127.0.0.1:2/", QUORVEL_PPTX_SURFACE_NONCE: "too short" };
  const home = testHome();
  const app = await startToSplash(home, { env });
  await app.logged("startup failure classified");
  await app.page
    .getByRole("alert")
    .getByText(/错误码：STARTUP_UNKNOWN.*Invalid PPT surface bootstrap nonce/s)
    .waitFor();
  expect(readdirSync(home.path("logs/crash"))).toHaveLength(1);
  await app.page.getByRole("button", { name: "导出诊断" }).click();
  const saved = (await app.page.getByText("诊断文件已保存：").textContent())?.split("：")[1] ?? "";
  expect(readFileSync(saved, "utf8")).toContain("Invalid PPT surface bootstrap nonce");
  await pressClose(app.window);
  expect(await app.program.exited).toBe(0);
});

test.each([
  ["a browser", "QUORVEL_BROWSER", "DESKTOP_BROWSER_NOT_FOUND"],
  ["a folder for its data", "LUMARO_USER_DATA_ROOT", "DATA_FOLDER_REFUSED"],
])("without %s the program says so, and ends with 1", async (_, setting, code) => {
  const home = testHome();
  home.write("file", "");
  const program = launch(home, [], { [setting]: home.path("file/within") });
  expect(await program.exited).toBe(1);
  await expect.poll(() => program.output).toContain(`错误码：${code}`);
  if (CAN_LIST_PROCESSES) await expect.poll(() => processesOf(home)).toEqual([]);
});
