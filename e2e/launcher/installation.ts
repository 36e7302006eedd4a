/** A copy of the program in a home folder, for what lies beside it in an installation, or is missing there. */
import { cpSync, mkdirSync, symlinkSync } from "node:fs";
import { join } from "node:path";
import { BUILD_FOLDER } from "../../scripts/build/folder.mjs";
import { ROOT } from "../../scripts/source-files.ts";
import type { Home } from "../driver/index.ts";

export function installInto(home: Home): void {
  // The main process looks for the rest from where it lies itself.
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
