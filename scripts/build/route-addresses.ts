/**
 * Replaces the tables of routes for pages by versions without schemas. Only the backend checks requests and responses,
 * and loading the schemas would take longer than the rest of a page's start.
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
