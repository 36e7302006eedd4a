/** The name under which the grid's workbook holds a format of the file. */
export function styleIdOf(index: number): string {
  return `file-style-${index}`;
}
