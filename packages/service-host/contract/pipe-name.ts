/** The name of a host's pipe. Except on Windows, it is a socket in a private folder, which remains after a crash. */
import { randomUUID } from "node:crypto";
import { mkdtempSync, rmdirSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { basename, dirname, join } from "node:path";

const PREFIX = "quorvel-host-";
const WINDOWS_PIPES = "\\\\.\\pipe\\";
/** The maximum length of the folder, since the whole path of a socket is limited to 104 bytes. */
const MAX_SOCKET_FOLDER_BYTES = 70;

export function createPipeName(system: NodeJS.Platform): string {
  if (system === "win32") return PREFIX + randomUUID();
  const parent = Buffer.byteLength(tmpdir()) > MAX_SOCKET_FOLDER_BYTES ? "/tmp" : tmpdir();
  return join(mkdtempSync(join(parent, PREFIX)), "control");
}

export function pipePath(system: NodeJS.Platform, pipeName: string): string {
  return system !== "win32" || pipeName.startsWith(WINDOWS_PIPES) ? pipeName : WINDOWS_PIPES + pipeName;
}

export function removePipe(pipeName: string): void {
  const folder = dirname(pipeName);
  if (!basename(folder).startsWith(PREFIX)) return;
  try {
    rmSync(pipeName, { force: true });
    rmdirSync(folder);
  } catch {
    // The host has already removed the pipe.
  }
}
