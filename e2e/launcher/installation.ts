/** Copies the program into a home folder, to test with other files beside it, or without some of them. */
import { cpSync, mkdirSync, symlinkSync } from "node:fs";
import { join } from "node:path";
import { BUILD_FOLDER } from "../../scripts/build/folder.mjs";
import { ROOT } from "../../scripts/source-files.ts";
import type { Home } from "../driver/index.ts";

export function installInto(home: Home): void {
  // The main process finds the other parts relative to its own location.
  cpSync(join(BUILD_FOLDER, "main"), home.path("copy/build/main"), { recursive: true });
  for (const part of ["backend", "bridges", "pages", "service-host", "workers"]) {
    symlinkSync(join(BUILD_FOLDER, part), home.path(`copy/build/${part}`), "junction");
  }
  symlinkSync(join(ROOT, "node_modules"), home.path("copy/node_modules"), "junction");
  cpSync(join(ROOT, "package.json"), home.path("copy/package.json"));
  home.entry = home.path("copy/build/main/entry.js");
}

export function addScripts(home: Home): void {
  mkdirSync(home.path("copy/scripts"));
  for (const name of ["start-macos.sh", "stop-macos.sh"]) {
    cpSync(join(ROOT, "scripts", name), home.path(`copy/scripts/${name}`));
  }
}
