import { readFileSync } from "node:fs";
import { join } from "node:path";
import type { Installation } from "./installation.ts";

/** A setting of the deployment: from the environment, else the installed `.inner.env`, else the user's `.env`. */
export function readSetting({ root }: Pick<Installation, "root">, key: string): string | undefined {
  const inFile = (name: string) => readEnvFile(join(root, name), key);
  return process.env[key]?.trim() || inFile(".inner.env") || inFile(".env") || undefined;
}

/**
 * The first value of `key` in a file of `KEY=value` lines, without enclosing quotes. Undefined if the value is empty,
 * as in a template that was never filled in, or if there is no file.
 */
export function readEnvFile(path: string, key: string): string | undefined {
  let text: string;
  try {
    text = readFileSync(path, "utf8");
  } catch {
    return undefined;
  }
  for (const line of text.split("\n")) {
    const [, name, value] = /^([^#=][^=]*)=(.*)$/s.exec(line.trim()) ?? [];
    const plain = value?.trim().replace(/^(["'])(.*)\1$/s, "$2");
    if (name?.trim() === key && plain) return plain;
  }
  return undefined;
}
