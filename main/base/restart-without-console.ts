/**
 * Starts the program without a console on Windows, where Node opens one. If the person didn't open it, as after a click
 * on a shortcut, at login or for a link, it would stay beside the program, and closing it would end the program with
 * all unsaved work.
 */
import { startDetached } from "./detached.ts";

const LEAVE_CONSOLE = "--leave-console";

/** The command by which the system starts the program without a console. */
export function launchCommandOf(entry: string, system: NodeJS.Platform): readonly string[] {
  return [process.execPath, entry, ...(system === "win32" ? [LEAVE_CONSOLE] : [])];
}

/** Starts the program again without a console if the launch asks for it. Returns whether it did. */
export async function restartWithoutConsole(): Promise<boolean> {
  const args = process.argv.slice(1);
  if (!args.includes(LEAVE_CONSOLE)) return false;
  await startDetached(process.execPath, [...process.execArgv, ...args.filter((arg) => arg !== LEAVE_CONSOLE)], true);
  return true;
}
