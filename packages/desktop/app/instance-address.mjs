/**
 * Where an app's running instance listens. This is plain JavaScript, since a start asks for it before it installs or
 * builds anything.
 */
import { createHash } from "node:crypto";
import { once } from "node:events";
import { realpath } from "node:fs/promises";
import { connect } from "node:net";
import { homedir, tmpdir } from "node:os";
import { join } from "node:path";

const MAX_SOCKET_PATH_BYTES = 100;

export function appDataFolder(home = homedir()) {
  if (process.platform === "win32") return process.env.APPDATA ?? join(home, "AppData", "Roaming");
  if (process.platform === "darwin") return join(home, "Library", "Application Support");
  return process.env.XDG_CONFIG_HOME || join(home, ".config");
}

/**
 * The address for a user-data folder, which must exist. Except on Windows, it is a socket in a folder of its own.
 * @param {string} userDataFolder
 */
export async function instanceAddress(userDataFolder) {
  const name = createHash("sha256")
    .update(await realpath(userDataFolder))
    .digest("hex")
    .slice(0, 16);
  if (process.platform === "win32") return `\\\\.\\pipe\\desktop-${name}`;
  const beside = join(userDataFolder, "instance", "lock");
  return Buffer.byteLength(beside) <= MAX_SOCKET_PATH_BYTES ? beside : join(tmpdir(), `desktop-${name}`, "lock");
}

/**
 * Whether the app runs for this user, with its usual data folder. The instance doesn't notice the question.
 * @param {string} appName
 */
export async function isAppRunning(appName) {
  try {
    const socket = connect(await instanceAddress(join(appDataFolder(), appName)));
    await once(socket, "connect");
    socket.on("error", () => {}).destroy();
    return true;
  } catch {
    return false;
  }
}
