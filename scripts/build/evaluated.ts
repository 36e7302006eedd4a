/**
 * Replaces each `*.evaluated.ts` by the plain data that it exports, so that the modules that compute the data needn't
 * be loaded.
 */
import { pathToFileURL } from "node:url";
import type { Plugin } from "vite";

export const evaluated: Plugin = {
  name: "evaluated",
  async load(id) {
    if (!id.endsWith(".evaluated.ts")) return undefined;
    const data: Record<string, unknown> = await import(pathToFileURL(id).href);
    const code = Object.entries(data).map(([name, value]) => `export const ${name} = ${JSON.stringify(value)};`);
    return { code: code.join("\n"), moduleType: "js" };
  },
};
