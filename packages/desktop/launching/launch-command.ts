/** The command that starts the program, in the forms that the systems keep it in. */
import { mkdir, rename, writeFile } from "node:fs/promises";
import { dirname } from "node:path";

export interface Launchable {
  readonly system: NodeJS.Platform;
  /** The name that people see. */
  readonly name: string;
  /** The executable and its arguments. */
  readonly command: readonly string[];
}

/** No path on Windows holds a quote. */
export function windowsCommandLine(command: readonly string[]): string {
  return command.map((word) => `"${word}"`).join(" ");
}

export function windowsWords(commandLine: string): string[] {
  return [...commandLine.matchAll(/"([^"]+)"|\S+/g)].map(([word, quoted]) => quoted ?? word);
}

/** The text of a `.desktop` file; `placeholder` ends its command. */
export function desktopEntry({ name, command }: Launchable, keys: Record<string, string>, placeholder?: "%u"): string {
  const exec = [...command.map(execWord), ...(placeholder ? [placeholder] : [])].join(" ");
  const lines = Object.entries({ Type: "Application", Name: name, Exec: exec, Terminal: "false", ...keys }).map(
    ([key, value]) => `${key}=${value.replaceAll("\\", "\\\\").replaceAll("\n", "\\n")}`,
  );
  return `[Desktop Entry]\n${lines.join("\n")}\n`;
}

/** Quoted only where it must be: `xdg-open` without a desktop environment doesn't understand quotes. */
function execWord(word: string): string {
  const quoted = /[\s"'\\><~|&;$*?#()`]/.test(word) ? `"${word.replace(/["`$\\]/g, "\\$&")}"` : word;
  return quoted.replaceAll("%", "%%");
}

/** The system may read the file at any moment. */
export async function replaceFile(path: string, text: string): Promise<void> {
  const temporary = `${path}.${process.pid}.tmp`;
  await mkdir(dirname(path), { recursive: true });
  await writeFile(temporary, text);
  await rename(temporary, path);
}
