/** The indexes of the slides in a text such as "1-3, 5", in ascending order. Undefined if the text is invalid. */
export function parsePrintRange(text: string, max: number): number[] | undefined {
  const parts = text
    .split(/[-–]/)
    .map((side) => side.trim())
    .join("-")
    .split(/[,，、;；\s]+/)
    .filter(Boolean);
  if (parts.length === 0) return undefined;
  const indices = new Set<number>();
  for (const part of parts) {
    const range = /^(\d+)(?:-(\d+))?$/.exec(part);
    if (!range) return undefined;
    const first = Number(range[1]);
    const last = Number(range[2] ?? first);
    if (first < 1 || last > max || first > last) return undefined;
    for (let slide = first; slide <= last; slide++) indices.add(slide - 1);
  }
  return [...indices].sort((a, b) => a - b);
}
