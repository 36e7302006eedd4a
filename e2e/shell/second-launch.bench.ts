/** Measures the time that another launch takes, in addition to loading the launcher. */
import "../../scripts/prepare.mjs";
import { spawn } from "node:child_process";
import { once } from "node:events";
import { ENTRY } from "../../scripts/build/folder.mjs";
import { printRatio, sideBySide } from "../../scripts/measure.ts";
import { Home, startLauncher } from "../driver/index.ts";

const [home, elsewhere] = [new Home(), new Home()];
try {
  const { program } = await startLauncher(home);
  // An invalid mode makes the launcher exit as soon as it has loaded.
  const env = { ...program.env, QUORVEL_LOG_DIR: elsewhere.folder, QUORVEL_PPTX_SURFACE_MODE: "none" };
  const { launch, load } = await sideBySide(9, {
    launch: () => once(program.launchAgain(["lumaro://launch"]), "exit"),
    load: () => once(spawn(process.execPath, [ENTRY], { env, stdio: "ignore" }), "exit"),
  });
  printRatio("a second launch", launch, "loading the launcher", load);
} finally {
  await Promise.all([home.remove(), elsewhere.remove()]);
}
