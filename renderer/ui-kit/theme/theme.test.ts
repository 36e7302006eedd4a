import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { FORM_STYLES } from "../../../packages/desktop/dialogs/form-styles.ts";
import { restoreTheme } from "./theme.ts";

function pageWith(cookies: string, stored: Record<string, string> | "denied") {
  const written: string[] = [];
  const storage = new Map(stored === "denied" ? [] : Object.entries(stored));
  return {
    written,
    storage,
    document: {
      documentElement: { dataset: { uiTheme: "business" } },
      get cookie() {
        return cookies;
      },
      set cookie(text) {
        written.push(text);
      },
    },
    get localStorage() {
      if (stored === "denied") throw new Error("denied");
      return {
        getItem: (key: string) => storage.get(key) ?? null,
        setItem: (key: string, value: string) => storage.set(key, value),
        removeItem: (key: string) => storage.delete(key),
      };
    },
  };
}

test.each<[string, Record<string, string> | "denied", string]>([
  ["quorvel-theme=dark; quorvel-theme=warm", { "quorvel-theme": "warm" }, "dark"],
  ["quorvel-theme=%E0; mossel-ai-theme=warm", {}, "warm"],
  ["my-quorvel-theme=dark", { "mossel-ai-theme": "warm" }, "warm"],
  ["", { "quorvel-theme": "default" }, "business"],
  ["", { "quorvel-theme": "light" }, "business"],
  ["quorvel-theme=dark", "denied", "dark"],
])("cookies %j and storage %j give %s", (cookies, stored, theme) => {
  const page = pageWith(cookies, stored);
  expect(restoreTheme(page)).toBe(theme);
  expect(page.written.at(-1)).toBe(`quorvel-theme=${theme}; path=/; max-age=31536000; SameSite=Lax`);
});

test("a choice under the former key moves to the current one, and sets every attribute", () => {
  const page = pageWith("mossel-ai-theme=dark", { "mossel-ai-theme": "warm" });
  restoreTheme(page);
  expect([...page.storage]).toEqual([["quorvel-theme", "dark"]]);
  expect(page.written).toContain("mossel-ai-theme=; path=/; max-age=0; SameSite=Lax");
  expect(page.document.documentElement.dataset).toEqual({ uiTheme: "dark", theme: "dark", colorMode: "dark" });
});

test("the dialogs of a window's shell have the same colours, although the shell can't load the tokens", () => {
  const css = readFileSync(new URL("tokens.css", import.meta.url), "utf8");
  const colorsOf = (selector: string) => {
    const [rule = ""] = css.slice(css.indexOf(`${selector} {`)).split("}");
    return new Map(Array.from(rule.matchAll(/(--[\w-]+): (#\w{6});/g), ([, name, color]) => [name, color]));
  };
  const dark = colorsOf(':root[data-ui-theme="dark"]');
  const pairs = Array.from(colorsOf(":root"), ([name, light]) => `${light} ${dark.get(name)}`);
  // Some colours are transparent. Shadows, which begin with black, only exist in the shell.
  const copies = FORM_STYLES.matchAll(/light-dark\((#(?!0f141c)\w{6})\w*, (#\w{6})\w*\)/g);
  const copied = Array.from(copies, ([, light, dark]) => `${light} ${dark}`);
  expect(copied).not.toEqual([]);
  expect(pairs).toEqual(expect.arrayContaining(copied));
});
