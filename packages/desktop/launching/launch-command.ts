/** The command that starts the program, in the formats of the different systems. */
import { mkdir, rename, writeFile } from "node:fs/promises";
import { dirname } from "node:path";

export interface Launchable {
  readonly system: NodeJS.Platform;
  /** The program's name for people. */
  readonly name: string;
  /** The executable and its arguments. */
  readonly command: readonly string[];
}

/** Quotes a command line for Windows. Paths there can't contain quotes. */
export function windowsCommandLine(command: readonly string[]): string {
  return command.map((word) => `"${word}"`).join(" ");
}

export function windowsWords(commandLine: string): string[] {
  return [...commandLine.matchAll(/"([^"]+)"|\S+/g)].map(([word, quoted]) => quoted ?? word);
}

/** The content of a `.desktop` file. `placeholder` is added to its command. */
export function desktopEntry({ name, command }: Launchable, keys: Record<string, string>, placeholder?: "%u"): string {
  const exec = [...command.map(execWord), ...(placeholder ? [placeholder] : [])].join(" ");
  const lines = Object.entries({ Type: "Application", Name: name, Exec: exec, Terminal: "false", ...keys }).map(
    ([key, value]) => `${key}=${value.replaceAll("\\", "\\\\").replaceAll("\n", "\\n")}`,
  );
  return `[Desktop Entry]\n${lines.join("\n")}\n`;
}

/** Quotes a word only if necessary, since `xdg-open` without a desktop environment doesn't understand quotes. */
function execWord(word: string): string {
  const quoted = /[\s"'\\><~|&;$*?#()`]/.test(word) ? `"${word.replace(/["`$\\]/g, "\\$&")}"` : word;
  return quoted.replaceAll("%", "%%");
}

/** Replaces a file in a single step, since the system can read it at any moment. */
export async function replaceFile(path: string, text: string): Promise<void> {
  const temporary = `${path}.${process.pid}.tmp`;
  await mkdir(dirname(path), { recursive: true });
  await writeFile(temporary, text);
  await rename(temporary, path);
}
