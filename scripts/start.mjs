// Prepares the program and starts it in this process. With `--slides`, only the slides editor is started.
import "./prepare.mjs";
import { pathToFileURL } from "node:url";
import { ENTRY } from "./build/folder.mjs";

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
