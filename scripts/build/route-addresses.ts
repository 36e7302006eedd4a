/**
 * Pages only ask the backend, which checks what each route takes and answers. Here the tables of routes come without the
 * records for that, which would cost a page's start more than all else that it brings along.
 */
import { pathToFileURL } from "node:url";
import type { Plugin } from "vite";

const TABLES = /\/shared\/conversation\/wire\/(cloud-)?routes\.ts$/;

function withoutRecords(_key: string, value: unknown): unknown {
  const isRecord = typeof value === "object" && value !== null && "_zod" in value;
  return isRecord ? undefined : value;
}

export const routeAddresses: Plugin = {
  name: "route-addresses",
  apply: "build",
  async load(id) {
    if (!TABLES.test(id)) return undefined;
    const data: Record<string, unknown> = await import(pathToFileURL(id).href);
    const code = Object.entries(data).map(
      ([name, value]) => `export const ${name} = ${JSON.stringify(value, withoutRecords)};`,
    );
    return { code: code.join("\n"), moduleType: "js" };
  },
};
