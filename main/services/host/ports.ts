import { connect } from "node:net";
import { setTimeout as sleep } from "node:timers/promises";
import { errorCode } from "../../../shared/index.ts";
import { appendLog } from "../../base/index.ts";
import type { Site } from "../site.ts";
import { readRuntimeState } from "./runtime-state.ts";

/** Tells whether a port is free, which only a refused connection proves. */
export function isPortFree(port: number, host = "127.0.0.1"): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect({ port, host, timeout: 500 });
    const settle = (error?: unknown) => {
      socket.destroy();
      resolve(errorCode(error) === "ECONNREFUSED");
    };
    socket.on("connect", settle).on("timeout", settle).on("error", settle);
  });
}

/** Waits until the ports in the runtime state are free. Never fails. */
export async function waitForServicesStopped(site: Site, timeoutMs = 8000): Promise<void> {
  const ports = readRuntimeState(site)?.ports ?? [];
  if (ports.length === 0) return;
  const named = `ports ${ports.join(", ")}`;
  for (const deadline = Date.now() + timeoutMs; Date.now() < deadline; await sleep(400)) {
    const free = await Promise.all(ports.map((port) => isPortFree(port)));
    if (free.every(Boolean)) return appendLog(`[services] services stopped (${named} free)`);
  }
  appendLog(`[services] ${named} not freed within ${timeoutMs}ms; detached stop continues in background`, "WARN");
}
