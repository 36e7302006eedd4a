/** The names of fonts in files and in the grid. The grid keeps every family under its own name. */

export function gridFontFamily(family: string): string {
  return family;
}

/** What such a list names beside fonts for text. */
const GENERIC = /^(?:ui-.*|(?:sans-)?serif|monospace|system-ui|-apple-system|BlinkMacSystemFont|.* (?:emoji|symbol))$/i;

/** Cells that were pasted from a web page can bring a page's whole list of fonts; a file names one. */
export function fileFontFamily(family: string): string {
  const names = family.split(",").map((name) => name.trim().replace(/^["']|["']$/g, ""));
  return names.find((name) => name && !GENERIC.test(name)) ?? names[0] ?? family;
}
