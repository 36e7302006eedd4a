import { execFile, spawnSync } from "node:child_process";
import { readdirSync, readFileSync, rmSync, statSync } from "node:fs";
import { promisify } from "node:util";
import { expect, test } from "vitest";
import { START_PATIENCE_MS, sidebarOf, startLauncher, until } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";
import { listenIn } from "./page-events.ts";
import { expectRelaunch, instancesIn } from "./relaunch.ts";

test.skipIf(spawnSync("xdg-mime", ["--version"]).error)(
  "links reach the page, a doubled callback counts once, and a launch during the quit starts the program again",
  async () => {
    const home = testHome();
    const clock = {
      NODE_OPTIONS: `--import=${new URL("still-clock.mjs", import.meta.url)}`,
      STILL_WHILE: home.path("still"),
    };
    const launcher = await startLauncher(home, { env: clock });
    const { program } = launcher;
    await sidebarOf(launcher.page).waitFor();
    await launcher.logged("registered as the handler of the URL schemes");
    const events = await listenIn(launcher);
    // Without a display, the opener doesn't look for other programs. The launch that it starts needs no display.
    const env = { ...program.env, DE: "generic", DISPLAY: ":none" };
    const follow = (link: string) => promisify(execFile)("xdg-open", [link], { env });

    await follow("lumaro://open?quickAction=说明");
    await expect.poll(events).toContainEqual({ type: "quick-action", quickAction: "说明" });
    await follow("quorvel://thread?threadId=t7");
    await expect.poll(events).toContainEqual({ type: "thread-activation", threadId: "t7" });

    const callbacks: string[] = [];
    launcher.window.on("request", (request) => request.url().includes("code=SECRET") && callbacks.push(request.url()));
    const callback = "lumaro://oauth/callback?code=SECRET&state=s";
    home.write("still", "");
    await Promise.all([follow(callback), follow(callback)]);
    await launcher.logged("applyActivation dedup skip");
    await expect.poll(() => callbacks).toHaveLength(1);
    rmSync(clock.STILL_WHILE);

    // The services are suspended to make the quit last longer. On a very slow machine, the launch may still come after
    // it.
    const { HostPid } = launcher.services;
    process.kill(HostPid, "SIGSTOP");
    program.requestQuit();
    await launcher.logged("PPT quit permit acquired");
    program.launchAgain([]);
    await until(
      "the launch",
      () => launcher.log.includes("reopen requested") || instancesIn(home).length === 2,
      START_PATIENCE_MS,
    );
    try {
      process.kill(HostPid, "SIGCONT");
    } catch {
      // The quit has reached its time limit and killed them.
    }
    expect(await program.exited).toBe(0);
    await expectRelaunch(home);

    const logs = ["logs", "run"].flatMap((folder) =>
      readdirSync(home.path(folder)).map((name) => home.path(`${folder}/${name}`)),
    );
    for (const path of logs.filter((each) => statSync(each).isFile()))
      expect(readFileSync(path, "utf8"), path).not.toContain("SECRET");
  },
);
