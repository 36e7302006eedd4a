// Prepares the program and becomes it. `--slides` chooses the slides editor alone.
import "./prepare.mjs";
import { pathToFileURL } from "node:url";
import { ENTRY } from "./build/folder.mjs";

const args = process.argv.slice(2);
if (args[0] === "--slides") {
  args.shift();
  process.env.QUORVEL_PPTX_STANDALONE = "1";
}

// npm runs scripts in the project's root, but relative paths were meant from where the person stood.
process.chdir(process.env.INIT_CWD ?? ".");
process.argv = [process.execPath, ENTRY, ...args];
await import(pathToFileURL(ENTRY).href);
