import { once } from "node:events";
import { readdirSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { dirname, join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { runUnobserved } from "../../shared/index.ts";
import { answerDialog, nextEditor, START_PATIENCE_MS, sidebarOf, startLauncher, until } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";
import { instancesIn } from "../shell/relaunch.ts";
import {
  deckSaying,
  homeWithoutAutosave,
  LOCKS_OF_A_DECK,
  locksIn,
  setText,
  shown,
} from "../slides-host/behind-the-page.ts";
import { CAN_LIST_PROCESSES, launch, processesOf } from "./processes.ts";

const IN_WINDOWS = { QUORVEL_PPTX_SURFACE_MODE: "native-window" };

test("twenty simultaneous launches use one instance, which opens each deck once, with paths relative to its launch", async () => {
  const home = testHome();
  const names = ["North", "South", "West"];
  const folders = names.map((name) => dirname(home.write(`${name}/deck.pptx`, deckSaying(name))));
  const programs = Array.from({ length: 20 }, (_, n) => launch(home, ["deck.pptx"], IN_WINDOWS, folders[n % 3]));
  const running = () => programs.filter(({ process }) => process.exitCode !== 0);
  await expect.poll(() => running().length, { timeout: 2 * START_PATIENCE_MS }).toBe(1);
  const [first] = running();
  expect(instancesIn(home)).toEqual([first!.process.pid]);

  await until("READY", () => home.log.includes("Phase 1b-iii ready"), START_PATIENCE_MS);
  await first!.rejoin();
  const texts = [];
  for (const _ of names) texts.push(/North|South|West/.exec(await shown(await nextEditor(first!, "")))?.[0]);
  expect(texts.sort()).toEqual(names);
  const spooled = () =>
    readdirSync(join(home.userData, "pptx-activation-v2")).filter((name) => !name.endsWith(".done"));
  await expect.poll(spooled).toEqual([]);
  await expect.poll(() => home.log.match(/\S+ window opened/g)).toEqual(names.map(() => "writable window opened"));
  await expect.poll(() => locksIn(home).length).toBe(names.length * LOCKS_OF_A_DECK);
  expect(home.log).not.toContain("activation rejected");
});

test.runIf(CAN_LIST_PROCESSES)(
  "a launch during a quit starts the program again, with that launch's deck alone",
  async () => {
    const home = homeWithoutAutosave();
    onTestFinished(async () => {
      for (const { pid } of processesOf(home)) runUnobserved(() => process.kill(pid, "SIGKILL"));
    });
    const path = home.write("first.pptx", deckSaying("First"));
    home.write("second.pptx", deckSaying("Second"));
    const app = await startLauncher(home, { args: [path], env: IN_WINDOWS });
    await setText(await nextEditor(app.program, path), "Unsaved");
    app.program.requestQuit();
    await app.window.getByRole("dialog").waitFor();
    await once(app.program.launchAgain(["second.pptx"]), "exit");
    await app.logged("relaunch queued");
    await answerDialog(app.window, "全部放弃");
    expect(await app.program.exited).toBe(0);

    await expect.poll(() => home.log.match(/Phase 1b-iii ready/g), { timeout: START_PATIENCE_MS }).toHaveLength(2);
    await app.program.rejoin();
    expect(await shown(await nextEditor(app.program, ""))).toContain("Second");
    expect(locksIn(home)).toHaveLength(LOCKS_OF_A_DECK);
    process.kill(instancesIn(home)[1]!, "SIGTERM");
    await expect.poll(() => processesOf(home)).toEqual([]);
  },
);

test("links reach the page, and its bridge reaches nobody else", async () => {
  const home = testHome();
  const app = await startLauncher(home);
  await sidebarOf(app.page).waitFor();

  await app.page.evaluate(`globalThis.heard = [];
    const hear = ({ quickAction }) => heard.push("callback " + quickAction);
    quorvelDesktop.subscribe("quick-action", () => { throw new Error("ignored"); });
    quorvelDesktop.subscribe("quick-action", hear);
    globalThis.unsubscribe = quorvelDesktop.subscribe("quick-action", hear);
    addEventListener("quorvel:desktop-event", ({ detail }) => detail.quickAction && heard.push("event " + detail.quickAction));
    location.href = "lumaro://open?quickAction=one"`);
  await expect.poll(() => app.page.evaluate("heard")).toEqual(["callback one", "event one"]);
  await app.page.evaluate(`unsubscribe(); location.href = "quorvel://open?quickAction=two"`);
  await expect.poll(() => app.page.evaluate("heard.slice(2)")).toEqual(["event two"]);

  app.program.launchAgain(["quorvel://oauth/callback?code=SECRET&state=s"]);
  await expect
    .poll(() => app.page.evaluate(`performance.getEntriesByType("navigation")[0].name`).catch(String))
    .toMatch(/\/login\/callback\?code=SECRET&state=s$/);

  const stranger = createServer((_, response) => response.end("<title>Stranger</title>")).listen(0, "127.0.0.1");
  onTestFinished(() => void stranger.close());
  await once(stranger, "listening");
  const address = `http://127.0.0.1:${(stranger.address() as AddressInfo).port}/`;
  await app.page.evaluate(`location.href = "https://example.com/?ticket=SECRET"`);
  await app.logged("blocked navigation to https://example.com/");
  await app.page.evaluate(`setTimeout(() => location.href = "${address}")`);
  await expect.poll(() => app.page.title().catch(String)).toBe("Stranger");
  expect(await app.page.evaluate("typeof quorvelDesktop")).toBe("undefined");
  expect(home.log).not.toContain("SECRET");
});

test("a launch that was given a console of its own goes on without it", async () => {
  const home = testHome();
  const program = launch(home, ["--leave-console"], { QUORVEL_BROWSER: home.path("no-browser") });
  expect(await program.exited).toBe(0);
  await until("the launch without a console", () => home.log.includes("startup failure classified"));
  expect(instancesIn(home)).not.toContain(program.process.pid);
  if (CAN_LIST_PROCESSES) await expect.poll(() => processesOf(home)).toEqual([]);
});

test.skipIf(process.platform === "win32")("a browser that hangs is mentioned long before it is given up", async () => {
  const home = testHome();
  writeFileSync(home.path("hanging-browser"), "#!/bin/sh\nexec cat <&3 >/dev/null\n", { mode: 0o755 });
  const program = launch(home, [], { QUORVEL_BROWSER: home.path("hanging-browser") });
  await until("the mention", () => program.output.includes("还在等待浏览器"), START_PATIENCE_MS);
  expect(program.process.exitCode).toBeNull();
});
