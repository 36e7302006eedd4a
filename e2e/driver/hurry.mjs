/**
 * Loaded into the program before its own code. While a certain file exists, the clock and polling run many times
 * faster. Timeouts keep their length, since the work itself isn't faster.
 */
import { existsSync } from "node:fs";

const STEP_MS = 50;
const GAIN_MS = 1000;
const { now } = Date;
const { setInterval, clearInterval } = globalThis;
const polls = new Map();
let gained = 0;

Date.now = () => now() + gained;

globalThis.setInterval = (callback, everyMs, ...args) => {
  const tick = () => callback(...args);
  const timer = setInterval(tick, everyMs);
  polls.set(timer, { tick, everyMs, waited: 0 });
  return timer;
};

globalThis.clearInterval = (timer) => {
  polls.delete(timer);
  clearInterval(timer);
};

setInterval(() => {
  if (!existsSync(process.env.HURRY_WHILE ?? "")) return;
  gained += GAIN_MS;
  for (const poll of polls.values()) {
    poll.waited += GAIN_MS;
    if (poll.waited < poll.everyMs) continue;
    poll.waited = 0;
    poll.tick();
  }
}, STEP_MS).unref();
