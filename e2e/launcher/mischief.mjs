/** Is loaded into each Node process of the program, to make it fail. Files in the home folder determine how. */
import { existsSync, readFileSync } from "node:fs";
import { basename, dirname, join } from "node:path";

const HURRIED_MS = 100;
const program = basename(dirname(process.argv[1] ?? ""));
/** @param {string} name */
const order = (name) => join(process.env.HOME ?? "", name);

if (existsSync(order(`kill-${program}`))) process.kill(process.pid, "SIGKILL");
if (existsSync(order(`exit-${program}`))) process.exit(7);

// Shortens the watchdog's pauses, and its wait for a backend that the test has frozen.
if (program === "main") {
  const { setTimeout } = globalThis;
  globalThis.setTimeout = new Proxy(setTimeout, {
    apply(_, __, [callback, ms, ...args]) {
      const stack = (ms === 5000 && new Error().stack) || "";
      const hurries = stack.includes("#examine") ? isBackendFrozen() : stack.includes("#scheduleProbe");
      return setTimeout(callback, hurries ? HURRIED_MS : ms, ...args);
    },
  });
}

function isBackendFrozen() {
  try {
    return process.kill(Number(readFileSync(order("frozen-backend"), "utf8")), 0);
  } catch {
    return false;
  }
}
