/** What installed packages do at a page's start, or bring along for it, without any use here. */
import { pathToFileURL } from "node:url";
import type { Plugin } from "vite";

/** Cells are never hyphenated, nor shaped from font files, so the grid needs neither of these. */
const UNUSED: readonly (readonly [module: RegExp, exports: string])[] = [
  [/\/node_modules\/franc-min\/index\.js$/, 'export const franc = () => "und";'],
  [/\/node_modules\/opentype\.js\//, "export const parse = undefined;"],
  [/\/@univerjs\/engine-render\/lib\/es\/(?!index\.js)/, "export {};"],
];

/** Makes three expressions of the whole of Unicode. They can as well be made now. */
const CHARACTER_CLASSES = /\/node_modules\/cjk-regex\/lib\/index\.js$/;

/**
 * Pages run no code that is made from text. Zod would find that out by trying, and the browser then parses all of the
 * page's script again to tell where it was.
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
