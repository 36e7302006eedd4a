/** The names of fonts in files and in the grid. The grid keeps every family under its own name. */

export function gridFontFamily(family: string): string {
  return family;
}

export function fileFontFamily(family: string): string {
  return family;
}
