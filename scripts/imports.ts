/** Finds the imports in source files, which must have been formatted by the formatter. */
import { posix } from "node:path";

export interface Import {
  readonly specifier: string;
  /** Whether the module is loaded. `import type` and `export type` load nothing. */
  readonly isLoaded: boolean;
}

const IMPORT = /^(?:import|export)( type)? (?:[\w\s{},*$]+ from )?"([^"]+)"|\bimport\(\s*"([^"]+)"/gm;
const NODE_ONLY = /^(node:|@quorvel\/(desktop|service-host|reliability)$)/;

export function importsOf(source: string): Import[] {
  return [...source.matchAll(IMPORT)].map(([, typeOnly, specifier, lazy = ""]) => ({
    specifier: specifier ?? lazy,
    isLoaded: !typeOnly,
  }));
}

/** Finds the Node modules that would be loaded with `starts`. Returns the shortest chain of imports to each. */
export function importChainsToNode(
  imports: ReadonlyMap<string, readonly Import[]>,
  starts: readonly string[],
): string[][] {
  const roads = new Map(starts.map((file) => [file, [file]]));
  for (const [file, road] of roads) {
    for (const { specifier, isLoaded } of imports.get(file) ?? []) {
      const target = specifier.startsWith(".") ? posix.join(posix.dirname(file), specifier) : specifier;
      if (isLoaded && !roads.has(target)) roads.set(target, [...road, target]);
    }
  }
  return [...roads].filter(([target]) => NODE_ONLY.test(target)).map(([, road]) => road);
}
