// Everything that the program needs before it can start. Each step is skipped when it has nothing to do.
import "./set-up.mjs";
import { isBuilt } from "./build/folder.mjs";
import { run } from "./run.mjs";

if (!isBuilt()) {
  await run("tsx scripts/ensure-machine.ts");
  await run("tsx scripts/build/main.ts");
}
