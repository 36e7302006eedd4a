// Prepares the program and starts it in this process. With `--slides`, only the slides editor is started.
import { pathToFileURL } from "node:url";
import { isAppRunning } from "../packages/desktop/app/instance-address.mjs";
import { ENTRY, hasBuild, isBuilt } from "./build/folder.mjs";

// The running program still reads the files that an installation or a build replaces. The earlier build is enough to
// hand this launch over to it.
if (hasBuild() && (await isAppRunning("Lumaro"))) {
  if (!isBuilt())
    console.error(
      "Lumaro 正在运行，所以还没有更新。要用新版本，请先退出 Lumaro（托盘图标的菜单中有“退出”），然后重新启动。",
    );
} else await import("./prepare.mjs");

const args = process.argv.slice(2);
if (args[0] === "--slides") {
  args.shift();
  process.env.QUORVEL_PPTX_STANDALONE = "1";
}

// npm runs scripts in the project's root folder, but relative paths refer to the folder in which the person has called
// it.
process.chdir(process.env.INIT_CWD ?? ".");
process.argv = [process.execPath, ENTRY, ...args];
await import(pathToFileURL(ENTRY).href);
