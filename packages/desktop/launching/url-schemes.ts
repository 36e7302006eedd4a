/**
 * Registers the program for the addresses of a scheme. The system then starts it with the address as the last argument.
 */
import { homedir } from "node:os";
import { join } from "node:path";
import { DesktopError } from "../base/errors.ts";
import { type Unsupported, unsupported } from "../base/unsupported.ts";
import { type Command, runTool } from "../system/system-tool.ts";
import { desktopEntry, type Launchable, replaceFile, windowsCommandLine } from "./launch-command.ts";

export async function registerUrlScheme(
  program: Launchable,
  scheme: string,
): Promise<{ readonly ok: true } | Unsupported> {
  if (!/^[a-z][a-z0-9+.-]+$/.test(scheme)) throw new DesktopError("DESKTOP_INVALID_ARGUMENT", "Invalid scheme");
  // On macOS, only application bundles can receive addresses.
  if (program.system === "darwin") return unsupported("scheme-registration");
  const register = program.system === "win32" ? inRegistry : inDesktopEntry;
  return (await register(program, scheme).catch(() => false)) ? { ok: true } : unsupported("scheme-registration");
}

async function inRegistry({ name, command }: Launchable, scheme: string): Promise<boolean> {
  const key = `HKCU\\Software\\Classes\\${scheme}`;
  const steps: Command[] = [
    ["reg", "add", key, "/ve", "/d", `URL:${name}`, "/f"],
    ["reg", "add", key, "/v", "URL Protocol", "/d", "", "/f"],
    ["reg", "add", `${key}\\shell\\open\\command`, "/ve", "/d", windowsCommandLine([...command, "%1"]), "/f"],
  ];
  for (const step of steps) if ((await runTool(step)).exitCode !== 0) return false;
  return true;
}

async function inDesktopEntry(program: Launchable, scheme: string): Promise<boolean> {
  const fileName = `${scheme}-url-handler.desktop`;
  const type = `x-scheme-handler/${scheme}`;
  const dataFolder = process.env.XDG_DATA_HOME || join(homedir(), ".local", "share");
  const entry = desktopEntry(program, { NoDisplay: "true", MimeType: `${type};` }, "%u");
  await replaceFile(join(dataFolder, "applications", fileName), entry);
  return (await runTool(["xdg-mime", "default", fileName, type])).exitCode === 0;
}
