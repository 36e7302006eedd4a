/** An `*.evaluated.ts` exports plain data. That takes its place here, so that what it is made from needn't be loaded. */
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
