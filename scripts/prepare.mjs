// Everything that the program needs before it can start. Each step is skipped when it has nothing to do.
import "./fitting-machine.mjs";
import "./set-up.mjs";
import { isBuilt } from "./build/folder.mjs";
import { doOnce } from "./one-at-a-time.mjs";
import { requireSpace, run } from "./run.mjs";

/** The size of a build, with a reserve. The earlier one is deleted first. */
const NEEDED_MB = 100;

await doOnce(isBuilt, async () => {
  requireSpace(NEEDED_MB);
  console.log("正在准备 Lumaro，第一次启动和更新之后需要几分钟。");
  await run("scripts/ensure-machine.ts");
  await run("scripts/build/main.ts");
});
