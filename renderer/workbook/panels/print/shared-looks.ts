/** Decodes the characters of an attribute. "<" stays escaped, since it could end the style element. */
const CHARACTERS: Readonly<Record<string, string>> = {
  "&quot;": '"',
  "&#x27;": "'",
  "&amp;": "&",
  "&gt;": ">",
  "&lt;": "\\3c ",
};

/**
 * Replaces the styles of cells by classes. Thousands of cells have the same style, which would make the document too
 * large.
 */
export function withSharedLooks(html: string): string {
  const names = new Map<string, string>();
  const cells = html.replace(/<td([^>]*) style="([^"]*)"/g, (_, before: string, look: string) => {
    const name = names.get(look) ?? `look-${names.size}`;
    names.set(look, name);
    return `<td${before} class="${name}"`;
  });
  const rules = [...names].map(
    ([look, name]) => `td.${name}{${look.replace(/&(?:quot|#x27|amp|gt|lt);/g, (code) => CHARACTERS[code] ?? code)}}`,
  );
  // The replacement is a function, since a style may contain "$&" and other patterns.
  return cells.replace("</head>", (end) => `<style>${rules.join("\n")}</style>${end}`);
}
