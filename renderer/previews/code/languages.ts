import type { LanguageSupport } from "@codemirror/language";
import { extensionOf } from "../../rich-content/index.ts";

const script = (options: { typescript?: boolean; jsx?: boolean }) => async () =>
  (await import("@codemirror/lang-javascript")).javascript(options);

const LANGUAGES: Record<string, () => Promise<LanguageSupport>> = {
  ts: script({ typescript: true }),
  tsx: script({ typescript: true, jsx: true }),
  "js mjs cjs": script({}),
  jsx: script({ jsx: true }),
  "json jsonc json5": async () => (await import("@codemirror/lang-json")).json(),
  "css scss less sass": async () => (await import("@codemirror/lang-css")).css(),
  "html htm vue svelte astro": async () => (await import("@codemirror/lang-html")).html(),
  "py pyw": async () => (await import("@codemirror/lang-python")).python(),
  sql: async () => (await import("@codemirror/lang-sql")).sql(),
  "md markdown mdx": async () => (await import("@codemirror/lang-markdown")).markdown(),
  "xml svg": async () => (await import("@codemirror/lang-xml")).xml(),
};

/** Nothing for plain text. */
export async function codeLanguageForFile(name: string): Promise<LanguageSupport | undefined> {
  const extension = extensionOf(name);
  return Object.entries(LANGUAGES).find(([extensions]) => extensions.split(" ").includes(extension))?.[1]();
}
