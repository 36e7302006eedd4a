import { randomInt } from "node:crypto";
import { once } from "node:events";
import { createServer } from "node:net";

/** Browsers and `fetch` refuse some ports, of which 10080 is the highest. */
const LOWEST = 10_081;
const TWIN_DISTANCE = 7000;

/**
 * For a program that takes it seconds later, or lets go of it and takes it again. It lies below the ports that the
 * system hands out meanwhile, and other tests keep off it because this process goes on holding its twin.
 */
export async function freePort(): Promise<string> {
  const port = randomInt(LOWEST, LOWEST + TWIN_DISTANCE);
  const [server, twin] = [port, port + TWIN_DISTANCE].map((each) => createServer().listen(each, "127.0.0.1").unref());
  const tries = await Promise.allSettled([server, twin].map((each) => each && once(each, "listening")));
  await new Promise((closed) => server?.close(closed));
  return tries.every(({ status }) => status === "fulfilled") ? String(port) : freePort();
}
