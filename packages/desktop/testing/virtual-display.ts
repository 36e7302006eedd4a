/** A separate X display for tests that need real windows. */
import { spawn, spawnSync } from "node:child_process";
import { once } from "node:events";

export const hasVirtualDisplay = process.platform === "linux" && !spawnSync("Xvfb", ["-help"]).error;

/** Starts a display for this process. Returns a function that ends it. */
export async function startVirtualDisplay(): Promise<() => Promise<unknown>> {
  const server = spawn("Xvfb", ["-displayfd", "1", "-screen", "0", "1600x1000x24", "-nolisten", "tcp"], {
    stdio: ["ignore", "pipe", "ignore"],
  });
  const [number] = await once(server.stdout, "data");
  process.env.DISPLAY = `:${String(number).trim()}`;
  delete process.env.WAYLAND_DISPLAY;
  process.env.XDG_SESSION_TYPE = "x11";
  const exited = once(server, "exit");
  return () => {
    server.kill();
    return exited;
  };
}
