/** A shortcut file of Windows. */
import { win32 } from "node:path";
import { POWERSHELL_INPUT, powerShell, runTool } from "../system/system-tool.ts";
import { type Launchable, windowsCommandLine } from "./launch-command.ts";

export const WRITE_SHORTCUT = `$wish = ${POWERSHELL_INPUT} | ConvertFrom-Json
$link = (New-Object -ComObject WScript.Shell).CreateShortcut($wish.path)
$link.TargetPath = $wish.target
$link.Arguments = $wish.arguments
$link.WorkingDirectory = $wish.folder
$link.Description = $wish.description
$link.Save()`;

/** Creates or updates a shortcut. */
export async function writeShortcut({ name, command: [target = "", ...args] }: Launchable, path: string) {
  const wish = { path, target, arguments: windowsCommandLine(args), folder: win32.dirname(target), description: name };
  const input = Buffer.from(JSON.stringify(wish)).toString("base64");
  const { exitCode, complaint } = await runTool(powerShell(WRITE_SHORTCUT), input);
  if (exitCode !== 0) throw new Error(complaint || `PowerShell failed (${exitCode})`);
}
