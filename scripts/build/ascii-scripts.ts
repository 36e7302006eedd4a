/**
 * Escapes every non-ASCII letter in a program's scripts. With a single such letter, the engine stores the whole file at
 * twice the size, and takes 50 % longer to parse it. Must not be used for scripts that show people a `String.raw`.
 */
import type { Plugin } from "vite";

export const asciiScripts: Plugin = {
  name: "ascii-scripts",
  generateBundle(_, bundle) {
    for (const file of Object.values(bundle)) if (file.type === "chunk") file.code = toAscii(file.code);
  },
};

export function toAscii(code: string): string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: it is where ASCII begins.
  return code.replace(/(\\*)([^\x00-\x7f])/g, (_, slashes: string, letter: string) => {
    const number = letter.charCodeAt(0).toString(16).padStart(4, "0");
    // If the letter itself was escaped, its own backslash is removed.
    return `${slashes.length % 2 ? slashes.slice(1) : slashes}\\u${number}`;
  });
}
