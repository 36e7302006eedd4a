// Everything that the program needs before it can start. Each step is skipped when it has nothing to do.
import "./fitting-machine.mjs";
import "./set-up.mjs";
import { isBuilt } from "./build/folder.mjs";
import { doOnce } from "./one-at-a-time.mjs";
import { run } from "./run.mjs";

await doOnce(isBuilt, async () => {
  console.log("正在准备 Lumaro，第一次启动和更新之后需要几分钟。");
  await run("scripts/ensure-machine.ts");
  await run("scripts/build/main.ts");
});
