import { execFile, spawn, spawnSync } from "node:child_process";
import { once } from "node:events";
import { promisify } from "node:util";
import { onTestFinished } from "vitest";
import { until } from "../driver/index.ts";

export const hasWindowManager =
  process.platform === "linux" && ["Xvfb", "openbox", "xprop"].every((tool) => !spawnSync(tool, ["-help"]).error);

/**
 * Starts a display with a window manager, which is ended after the test. A program that is started with `env` shows
 * real windows there.
 */
export async function startWindowManager() {
  const server = spawn("Xvfb", ["-displayfd", "1", "-screen", "0", "1600x1000x24", "-nolisten", "tcp", "-noreset"]);
  onTestFinished(() => void server.kill());
  const DISPLAY = `:${String(await once(server.stdout, "data")).trim()}`;
  const env = { DISPLAY, WAYLAND_DISPLAY: undefined, XDG_SESSION_TYPE: "x11", QUORVEL_DESKTOP_HEADLESS: "" };
  const options = { env: { ...process.env, ...env } };
  const manager = spawn("openbox", ["--sm-disable"], { ...options, stdio: "ignore" });
  onTestFinished(() => void manager.kill());
  const xprop = (...args: string[]) =>
    promisify(execFile)("xprop", args, options).then(
      ({ stdout }) => stdout,
      () => "",
    );
  await until("the window manager", async () => (await xprop("-root", "_NET_CLIENT_LIST")).includes("WINDOW"));

  return {
    env,
    /** The windows' states as reported by the window manager, such as HIDDEN or SKIP_TASKBAR. */
    async states(): Promise<string[]> {
      const windows = (await xprop("-root", "_NET_CLIENT_LIST")).match(/0x\w+/g) ?? [];
      const answers = await Promise.all(windows.map((id) => xprop("-id", id, "_NET_WM_STATE")));
      return (answers.join().match(/(?<=_NET_WM_STATE_)(ABOVE|HIDDEN|SKIP_TASKBAR|MAXIMIZED_VERT)/g) ?? []).sort();
    },
  };
}
