/** Finds commands and agents' tools that aren't registered. They would compile, but couldn't be used. */
import { posix } from "node:path";

const LISTED = /^export const (\w+)(?:: EditorCommand\b| = define(?:Tool|Command|Action)\()/gm;
const STRING = /"(?:[^"\\\n]|\\.)*"/g;
const IMPORT = /^import (?:\* as \w+|(?:type )?\{([^}]*)\}) from "([^"]+)"/gm;

/** Checks the sources, which are given by their paths. */
export function unlisted(sources: ReadonlyMap<string, string>): string[] {
  const names = new Set<string>();
  const wholeFiles = new Set<string>();
  for (const [file, source] of sources) {
    for (const [, some, specifier = ""] of source.matchAll(IMPORT)) {
      if (some === undefined) wholeFiles.add(posix.join(posix.dirname(file), specifier));
      else for (const [name] of some.matchAll(/\w+/g)) names.add(name);
    }
  }
  return [...sources].flatMap(([file, source]) => {
    if (wholeFiles.has(file)) return [];
    const defined = Array.from(source.matchAll(LISTED), ([, name = ""]) => name);
    // Strings and comments are removed, since most names also occur in their own id and in messages.
    const code = source.replace(STRING, '""').replace(/^ *\/?\*.*$|\/\/.*$/gm, "");
    const isUsedHere = (name: string) => code.split(new RegExp(`(?<![.\\w])${name}\\b(?! *:)`)).length > 2;
    return defined
      .filter((name) => !names.has(name) && !isUsedHere(name))
      .map((name) => `${file} defines ${name}, which stands in no list`);
  });
}
