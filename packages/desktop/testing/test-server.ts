import { onTestFinished } from "vitest";
import { startWebServer } from "./web-server.ts";

/** Starts a server and returns its origin. It ends with the test. */
export async function serve(...how: Parameters<typeof startWebServer>): Promise<string> {
  const { origin, close } = await startWebServer(...how);
  onTestFinished(close);
  return origin;
}
