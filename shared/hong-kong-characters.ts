/** Adds the characters of Hong Kong, such as 〇 and 衞, which Node.js doesn't have in Big5. */
import table from "iconv-lite/encodings/tables/big5-added.json" with { type: "json" };

let known: ReadonlyMap<string, string> | undefined;

/** Replaces the private characters by which Node.js decodes them. Browsers decode them correctly. */
export function withHongKongCharacters(text: string): string {
  return text.replace(/[\ue000-\uf8ff]/g, (character) => {
    known ??= charactersOf(table);
    return known.get(character) ?? character;
  });
}

/**
 * Each row has the first code, and then characters in the order of their codes. A number stands for that many
 * characters, which continue from the last one.
 */
function charactersOf(rows: readonly (readonly (string | number)[])[]): ReadonlyMap<string, string> {
  const decoder = new TextDecoder("big5");
  return new Map(
    rows.flatMap(([start = "", ...parts]) => {
      const characters: string[] = [];
      for (const part of parts)
        if (typeof part === "string") characters.push(...expanded(part));
        else for (let left = part; left > 0; left--) characters.push(following(characters.at(-1)));
      const first = Number.parseInt(String(start), 16);
      return characters.map((character, at): [string, string] => {
        const code = first + at;
        return [decoder.decode(Uint8Array.of(code >> 8, code & 0xff)), character];
      });
    }),
  );
}

/** The characters of a part. U+0FFF precedes a letter with an accent that is a character of its own. */
function expanded(part: string): string[] {
  return Array.from(part.matchAll(/\u0fff(..)|./gsu), ([character, accented]) => accented ?? character);
}

function following(character = ""): string {
  return String.fromCodePoint((character.codePointAt(0) ?? 0) + 1);
}
