/** Replaces the program that installs updates. It waits like the real one, installs nothing, and reports that. */
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";

const given = new Map();
for (let at = 2; at < process.argv.length; at += 2) given.set(process.argv[at], process.argv[at + 1]);
const marker = given.get("--commit-marker");

function isProgramRunning() {
  try {
    return process.kill(Number(given.get("--parent-pid")), 0);
  } catch {
    return false;
  }
}

while (isProgramRunning()) await pause(20);
const permission = existsSync(marker) ? JSON.parse(readFileSync(marker, "utf8")) : {};
const isPermitted =
  permission.effectId === given.get("--effect-id") &&
  permission.nonce === given.get("--commit-nonce") &&
  existsSync(given.get("--installer"));
const record = {
  schemaVersion: 1,
  expectedVersion: given.get("--expected-version"),
  stage: isPermitted ? "install-failed" : "marker-timeout",
  detail: "",
};
writeFileSync(join(dirname(marker), "../../last-attempt.json"), JSON.stringify(record));
