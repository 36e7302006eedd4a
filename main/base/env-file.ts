import { readFileSync } from "node:fs";

/** The first value of `key` in a file of `KEY=value` lines, without enclosing quotes. A missing file holds nothing. */
export function readEnvFile(path: string, key: string): string | undefined {
  let text: string;
  try {
    text = readFileSync(path, "utf8");
  } catch {
    return undefined;
  }
  for (const line of text.split("\n")) {
    const [, name, value] = /^([^#=][^=]*)=(.*)$/s.exec(line.trim()) ?? [];
    if (name?.trim() === key) return value?.trim().replace(/^(["'])(.*)\1$/s, "$2");
  }
  return undefined;
}
