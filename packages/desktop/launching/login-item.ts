/** Starts the program when its user logs in. */
import { readFile, rm } from "node:fs/promises";
import { homedir } from "node:os";
import { join } from "node:path";
import { POWERSHELL_INPUT, powerShell, runTool } from "../system/system-tool.ts";
import { desktopEntry, type Launchable, replaceFile, windowsCommandLine, windowsWords } from "./launch-command.ts";

export interface LoginItem {
  /** Whether the program starts at login. An entry for another copy of the program doesn't count. */
  isEnabled(): Promise<boolean>;
  /** Switches this on or off. Rejects if the entry can't be written. */
  setEnabled(enabled: boolean): Promise<void>;
}

const RUN_KEY = "HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Run";

export const READ_RUN_VALUE = `[Microsoft.Win32.Registry]::GetValue('${RUN_KEY.replace("HKCU", "HKEY_CURRENT_USER")}', ${POWERSHELL_INPUT}, '')`;

export function loginItem(program: Launchable): LoginItem {
  if (program.system === "win32") return runValue(program);
  return program.system === "darwin" ? launchAgent(program) : autostartEntry(program);
}

function runValue({ name, command }: Launchable): LoginItem {
  const value = [RUN_KEY, "/v", name];
  // This tool is faster, but its output is in the system's old encoding, and the names of many home folders are
  // Chinese.
  const isPlain = /^[ -~]*$/.test(command.join(""));
  const askReg = async () => /REG_[A-Z_]+\s(.*)/.exec((await runTool(["reg", "query", ...value])).output)?.[1] ?? "";
  const askPowerShell = async () =>
    (await runTool(powerShell(READ_RUN_VALUE), Buffer.from(name).toString("base64"))).output;
  return {
    async isEnabled() {
      const words = windowsWords(await (isPlain ? askReg() : askPowerShell()));
      return command.every((word, at) => word.toLocaleLowerCase() === words[at]?.toLocaleLowerCase());
    },
    async setEnabled(enabled) {
      // Deleting fails if there is no such value, which is ignored.
      if (!enabled) return void (await runTool(["reg", "delete", ...value, "/f"]));
      const added = await runTool(["reg", "add", ...value, "/t", "REG_SZ", "/d", windowsCommandLine(command), "/f"]);
      if (added.exitCode !== 0) throw new Error(added.complaint || `reg failed (${added.exitCode})`);
    },
  };
}

function autostartEntry(program: Launchable): LoginItem {
  const folder = join(process.env.XDG_CONFIG_HOME || join(homedir(), ".config"), "autostart");
  const text = desktopEntry(program, {});
  const execOf = (entry: string) => /^Exec=.*$/m.exec(entry)?.[0];
  // Tells whether an entry is switched off. The settings of desktops do this by adding a line.
  const isSwitchedOff = (entry: string) => /^(Hidden=true|X-GNOME-Autostart-enabled=false)$/m.test(entry);
  const holds = (entry: string) => execOf(entry) === execOf(text) && !isSwitchedOff(entry);
  return entryFile(join(folder, `${program.name.toLowerCase()}.desktop`), text, holds);
}

function launchAgent({ name, command }: Launchable): LoginItem {
  const label = `${name.toLowerCase()}.login`;
  const string = (text: string) => `<string>${text.replaceAll("&", "&amp;").replaceAll("<", "&lt;")}</string>`;
  const text = `<?xml version="1.0" encoding="UTF-8"?>
<plist version="1.0"><dict>
<key>Label</key>${string(label)}
<key>ProgramArguments</key><array>${command.map(string).join("")}</array>
<key>RunAtLoad</key><true/>
<key>AbandonProcessGroup</key><true/>
</dict></plist>
`;
  return entryFile(join(homedir(), "Library", "LaunchAgents", `${label}.plist`), text, (found) => found === text);
}

function entryFile(path: string, text: string, holds: (found: string) => boolean): LoginItem {
  return {
    isEnabled: () => readFile(path, "utf8").then(holds, () => false),
    setEnabled: (enabled) => (enabled ? replaceFile(path, text) : rm(path, { force: true })),
  };
}
