// Runs all steps of `npm test`. It ends at the first step that fails, so that the cause is the last output.
import "./set-up.mjs";
import { run } from "./run.mjs";

await run("scripts/ensure-machine.ts", "--for-tests");
await run("tsc");
await run("biome", "check", "--error-on-warnings");
await run("scripts/check-imports.ts");
await run("vitest", "run");
