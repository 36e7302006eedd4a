import { join } from "node:path";
import { readEnvFile } from "./env-file.ts";
import type { Installation } from "./installation.ts";

/** A setting of the deployment: from the environment, else the installed `.inner.env`, else the user's `.env`. */
export function readSetting({ root }: Pick<Installation, "root">, key: string): string | undefined {
  const inFile = (name: string) => readEnvFile(join(root, name), key);
  return process.env[key]?.trim() || inFile(".inner.env") || inFile(".env") || undefined;
}
