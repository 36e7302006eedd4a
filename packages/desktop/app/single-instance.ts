/**
 * Allows one instance for each user-data folder: the first listens on a private socket, and later ones report their
 * launch to it.
 */
import { once } from "node:events";
import { lstat, mkdir, rm } from "node:fs/promises";
import { connect, createServer, type Server, type Socket } from "node:net";
import { dirname } from "node:path";
import { DesktopError } from "../base/errors.ts";
import { ignore } from "../base/waiting.ts";
import { instanceAddress } from "./instance-address.mjs";

export interface Launch {
  /** The arguments without the executable and the script. */
  readonly args: readonly string[];
  readonly workingFolder: string;
  /** The data from the request for the lock, after a conversion to JSON. */
  readonly data?: unknown;
}

const MAX_LAUNCH_CHARACTERS = 2 ** 20;
const ANSWER_LIMIT_MS = 10_000;
const ATTEMPTS = 5;

/** Requests the lock. Undefined if another instance has it, which was told of `launch` then. */
export async function lockOrPassOn(folder: string, launch: Launch, heard: (launch: Launch) => void) {
  const address = await socketAddress(folder);
  for (let attempt = 1; ; attempt++) {
    const lock = await listen(address, heard);
    if (lock) return lock;
    // A named pipe disappears with its instance, and checking it would count as a connection.
    const look = async () => (process.platform === "win32" ? undefined : lstat(address).catch(ignore));
    const socketBefore = await look();
    if (await handOver(address, launch)) return undefined;
    // On Windows, an instance that an administrator has started accepts no connections from others.
    if (attempt === ATTEMPTS) throw new DesktopError("DESKTOP_INSTANCE_UNREACHABLE", "Another instance doesn't listen");
    // The socket belongs to an instance that has crashed, unless another launch has replaced it meanwhile.
    const socketNow = await look();
    if (socketNow && socketNow.ctimeMs === socketBefore?.ctimeMs) await rm(address, { force: true });
  }
}

async function socketAddress(folder: string): Promise<string> {
  await mkdir(folder, { recursive: true, mode: 0o700 });
  const address = await instanceAddress(folder);
  if (process.platform === "win32") return address;
  const home = dirname(address);
  await mkdir(home, { recursive: true, mode: 0o700 });
  const status = await lstat(home);
  if (!status.isDirectory() || status.uid !== process.getuid?.() || (status.mode & 0o077) !== 0) {
    throw new DesktopError("DESKTOP_INVALID_ARGUMENT", `${home} is not private to this user`);
  }
  return address;
}

async function listen(address: string, heard: (launch: Launch) => void): Promise<Server | undefined> {
  const server = createServer((socket) => receive(socket, heard)).listen(address);
  try {
    await once(server, "listening");
    return server;
  } catch (error) {
    if (error instanceof Error && "code" in error && error.code === "EADDRINUSE") return undefined;
    throw error;
  }
}

/** Receives a launch, which is a single line of JSON. */
function receive(socket: Socket, heard: (launch: Launch) => void): void {
  let text = "";
  socket.setEncoding("utf8").setTimeout(ANSWER_LIMIT_MS, () => socket.destroy());
  socket.on("error", ignore).on("data", (chunk) => {
    text += chunk;
    if (text.length > MAX_LAUNCH_CHARACTERS) socket.destroy();
    else if (text.endsWith("\n")) {
      const launch = parseLaunch(text);
      socket.end();
      if (launch) heard(launch);
    }
  });
}

function parseLaunch(text: string): Launch | undefined {
  try {
    const { args, workingFolder, data } = JSON.parse(text);
    const isValid = typeof workingFolder === "string" && args.every((arg: unknown) => typeof arg === "string");
    return isValid ? { args, workingFolder, ...(data !== undefined && { data }) } : undefined;
  } catch {
    return undefined;
  }
}

/**
 * Returns whether there is another instance. If it is too busy to answer, it still has the lock, and reads the launch
 * later.
 */
function handOver(address: string, launch: Launch): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(address, () => socket.write(`${JSON.stringify(launch)}\n`));
    socket.setTimeout(ANSWER_LIMIT_MS, () => socket.destroy());
    socket
      .resume()
      .on("error", ignore)
      .on("close", (hadError) => resolve(!hadError));
  });
}
