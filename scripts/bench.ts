/** Runs every `*.bench.ts`, or those whose path holds the given word, each in a process of its own. */
import { spawnSync } from "node:child_process";
import { ROOT, sourceFiles } from "./source-files.ts";

const word = process.argv[2] ?? "";

for (const file of sourceFiles().filter((path) => path.endsWith(".bench.ts") && path.includes(word))) {
  console.log(`\n${file}`);
  const { status } = spawnSync(process.execPath, ["--expose-gc", "--import", "tsx", file], {
    cwd: ROOT,
    stdio: "inherit",
  });
  if (status !== 0) process.exitCode = 1;
}
