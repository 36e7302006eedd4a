// All of `npm test`. The first step that fails ends it, so that the cause is the last thing on the screen.
import "./set-up.mjs";
import { run } from "./run.mjs";

run("tsx scripts/ensure-machine.ts --for-tests");
run("tsc");
run("biome check --error-on-warnings");
run("tsx scripts/check-imports.ts");
run("vitest run");
