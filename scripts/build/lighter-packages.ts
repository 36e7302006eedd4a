/** Removes parts of installed packages that slow down a page's start and aren't used here. */
import { pathToFileURL } from "node:url";
import type { Plugin } from "vite";

/** The modules for hyphenation and for reading font files. The grid uses neither. */
const UNUSED: readonly (readonly [module: RegExp, exports: string])[] = [
  [/\/node_modules\/franc-min\/index\.js$/, 'export const franc = () => "und";'],
  [/\/node_modules\/opentype\.js\//, "export const parse = undefined;"],
  [/\/@univerjs\/engine-render\/lib\/es\/(?!index\.js)/, "export {};"],
];

/** A module that builds three regular expressions from all of Unicode. They are computed during the build instead. */
const CHARACTER_CLASSES = /\/node_modules\/cjk-regex\/lib\/index\.js$/;

/**
 * Zod's settings. Zod tries to run code from a text, which our pages don't allow. The browser then parses the whole
 * script again, to report the position of that attempt.
 */
const ZOD_SETTINGS = /\/node_modules\/zod\/v4\/core\/core\.js$/;

interface CharacterClass {
  toRegExp(): RegExp;
}

export const lighterPackages: Plugin = {
  name: "lighter-packages",
  apply: "build",
  async load(id) {
    if (CHARACTER_CLASSES.test(id)) {
      const classes: Record<string, () => CharacterClass> = await import(pathToFileURL(id).href);
      return Object.entries(classes)
        .map(([name, make]) => `export const ${name} = () => ({ toRegExp: () => ${make().toRegExp()} });`)
        .join("\n");
    }
    return UNUSED.find(([module]) => module.test(id))?.[1];
  },
  transform(code, id) {
    return ZOD_SETTINGS.test(id) ? `${code}\nglobalConfig.jitless = true;` : undefined;
  },
};
