/** Both ends are included. */
export interface ByteRange {
  readonly start: number;
  readonly end: number;
}

/** Nothing for a header that is malformed, names several ranges or can't be satisfied. */
export function parseSingleRange(raw: string, size: number): ByteRange | undefined {
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(raw.trim()) ?? [];
  if ((!first && !last) || ![first, last].every((digits) => Number.isSafeInteger(Number(digits)))) return undefined;
  const start = first ? Number(first) : Math.max(size - Number(last), 0);
  const end = first && last ? Math.min(Number(last), size - 1) : size - 1;
  return start <= end ? { start, end } : undefined;
}
