import { expect, test } from "vitest";
import { sidebarOf, startLauncher, until } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";
import { CAN_ANNOUNCE_SLEEP, startLoginManager } from "./login-manager.ts";
import { processesOf } from "./processes.ts";

const HURRIED_PROBES = { NODE_OPTIONS: `--import=${new URL("mischief.mjs", import.meta.url)}` };

test.runIf(CAN_ANNOUNCE_SLEEP)(
  "processes that end while the computer sleeps are restarted when it wakes, and a shutdown ends all of them",
  async () => {
    const system = await startLoginManager();
    const home = testHome();
    let app = await startLauncher(home, { env: { ...HURRIED_PROBES, ...system.env } });
    await sidebarOf(app.page).waitFor();
    const recovery = async () => {
      const state = await app.invoke({ channel: "recovery.getState" });
      return state.ok && `${state.data.phase} ${state.data.webResumeDelivery}`;
    };

    system.sleep();
    await app.logged("system suspending");
    // The browser closes all connections before the computer sleeps. If it woke while it does so, the page couldn't ask
    // for its session. The test loses its own connection, too, and must connect again.
    await until("the browser's sleep", () => !app.program.browser.isConnected());
    system.wake();
    await app.logged("post-resume probe (desktopRecoveryId=");
    app = await app.rejoin();
    await expect.poll(recovery).toBe("RUNNING acknowledged");

    system.sleep();
    await app.logged("system suspending", 2);
    const { HostPid, ApiPid } = app.services;
    process.kill(HostPid, "SIGKILL");
    await app.logged("service host exited");
    await expect.poll(() => processesOf(home).some(({ pid }) => pid === ApiPid)).toBe(false);
    system.wake();
    await app.logged("watchdog restart ready");
    app = await app.rejoin();
    await sidebarOf(app.page).waitFor();
    await expect.poll(recovery).toMatch("RUNNING");
    expect(app.log.lastIndexOf("post-resume probe")).toBeLessThan(app.log.indexOf("restart 1 started"));

    // The browser is told of the shutdown, too, and ends at once.
    system.shutDown();
    await app.program.exited;
    expect(app.log).toContain("OS session end detected");
    await expect.poll(() => processesOf(home)).toEqual([]);
  },
);
