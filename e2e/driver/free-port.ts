import { randomInt } from "node:crypto";
import { once } from "node:events";
import { createServer } from "node:net";

/** Browsers and `fetch` refuse some ports, of which 10080 is the highest. */
const MIN_PORT = 10_081;
const TWIN_DISTANCE = 7000;

/**
 * Reserves a port for a program that opens it seconds later, or closes it and opens it again. The port is outside the
 * range from which the system assigns ports meanwhile. Other tests don't use it, since this process keeps the matching
 * port of another range open.
 */
export async function freePort(): Promise<string> {
  const port = randomInt(MIN_PORT, MIN_PORT + TWIN_DISTANCE);
  const [server, twin] = [port, port + TWIN_DISTANCE].map((each) => createServer().listen(each, "127.0.0.1").unref());
  const tries = await Promise.allSettled([server, twin].map((each) => each && once(each, "listening")));
  await new Promise((closed) => server?.close(closed));
  return tries.every(({ status }) => status === "fulfilled") ? String(port) : freePort();
}
