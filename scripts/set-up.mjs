// Installs the locked dependencies when they are missing or the lock file has changed since.
import { createHash } from "node:crypto";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { ROOT, run } from "./run.mjs";

const stamp = join(ROOT, "node_modules", ".installed-lock");
const locked = createHash("sha256")
  .update(readFileSync(join(ROOT, "package-lock.json")))
  .digest("hex");

if (!existsSync(stamp) || readFileSync(stamp, "utf8") !== locked) {
  run("npm ci --include=dev --ignore-scripts");
  writeFileSync(stamp, locked);
}
