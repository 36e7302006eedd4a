/**
 * Outside Windows a running browser listens on a socket, linked from its profile, for the command lines of later
 * starts. The socket lies in a temporary folder of its own.
 */
import { readlinkSync, rmdirSync, rmSync } from "node:fs";
import { connect } from "node:net";
import { dirname, join } from "node:path";
import { ignore } from "../base/waiting.ts";

const SOCKET = "SingletonSocket";
const COOKIE = "SingletonCookie";

/** Does what a second start would do, without the cost of one. Answers whether the browser took the command line. */
export function handOverCommandLine(profileFolder: string, commandLine: readonly string[]): Promise<boolean> {
  const path = socketPath(profileFolder);
  if (!path) return Promise.resolve(false);
  return new Promise((resolve) => {
    let answer = "";
    connect(path)
      .end(["START", profileFolder, ...commandLine].join("\0"))
      .on("data", (chunk) => {
        answer += chunk;
      })
      .on("error", ignore)
      .on("close", () => resolve(answer.startsWith("ACK")));
  });
}

/** A browser that died leaves the folder behind. */
export function removeSocketFolder(profileFolder: string): void {
  const path = socketPath(profileFolder);
  if (!path) return;
  try {
    for (const name of [SOCKET, COOKIE]) rmSync(join(dirname(path), name), { force: true });
    rmdirSync(dirname(path));
  } catch {
    // It has gone, or holds something else.
  }
}

function socketPath(profileFolder: string): string | undefined {
  try {
    return readlinkSync(join(profileFolder, SOCKET));
  } catch {
    return undefined;
  }
}
