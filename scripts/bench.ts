/** Runs every `*.bench.ts`, or those whose path contains the given word. Each runs in a separate process. */
import { spawnSync } from "node:child_process";
import { RUN_ENVIRONMENT, setup, teardown } from "./run-folder.ts";
import { ROOT, sourceFiles } from "./source-files.ts";

const word = process.argv[2] ?? "";
await setup();

for (const file of sourceFiles().filter((path) => path.endsWith(".bench.ts") && path.includes(word))) {
  console.log(`\n${file}`);
  const { status } = spawnSync(process.execPath, ["--expose-gc", "--import", "tsx", file], {
    cwd: ROOT,
    env: { ...process.env, ...RUN_ENVIRONMENT },
    stdio: "inherit",
  });
  if (status !== 0) process.exitCode = 1;
}

await teardown();
