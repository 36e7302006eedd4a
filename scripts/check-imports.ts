/** Holds that imports run one way between the floors. Biome holds that no files import each other in a circle. */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { importProblem } from "./floors.ts";
import { ROOT, sourceFiles } from "./source-files.ts";

const RELATIVE_IMPORT = /\b(?:from|import)\s*\(?\s*"(\.\.?\/[^"]+)"/g;

for (const file of sourceFiles()) {
  for (const [, specifier = ""] of readFileSync(join(ROOT, file), "utf8").matchAll(RELATIVE_IMPORT)) {
    const problem = importProblem(file, specifier);
    if (!problem) continue;
    console.error(`${file} imports ${specifier}: ${problem}`);
    process.exitCode = 1;
  }
}
