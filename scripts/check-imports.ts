/**
 * Checks that imports between the layers only go in one direction (see `layers.ts`), that pages load no Node modules,
 * and that every command and tool is registered. Circular imports are found by Biome.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { importChainsToNode, importsOf } from "./imports.ts";
import { importProblem, isForPages } from "./layers.ts";
import { ROOT, sourceFiles } from "./source-files.ts";
import { unlisted } from "./unlisted.ts";

const sources = new Map(sourceFiles().map((file) => [file, readFileSync(join(ROOT, file), "utf8")]));
const imports = new Map(Array.from(sources, ([file, source]) => [file, importsOf(source)]));
const problems = importChainsToNode(imports, [...imports.keys()].filter(isForPages)).map(
  (road) => `a page would load Node's code: ${road.join(" > ")}`,
);

problems.push(...unlisted(new Map([...sources].filter(([file]) => !/\.test\.tsx?$/.test(file)))));

for (const [file, list] of imports) {
  for (const { specifier } of list) {
    const problem = specifier.startsWith(".") && importProblem(file, specifier);
    if (problem) problems.push(`${file} imports ${specifier}: ${problem}`);
  }
}

for (const problem of problems) console.error(problem);
process.exitCode = problems.length > 0 ? 1 : 0;
