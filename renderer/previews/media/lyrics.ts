export interface LyricLine {
  /** The time in seconds. */
  readonly time: number;
  readonly text: string;
}

export interface Lyrics {
  /** The lines in the order of their times. */
  readonly lines: readonly LyricLine[];
  /** Whether the lines have times. */
  readonly synchronized: boolean;
}

const TIME_TAG = /\[(\d{1,3}):(\d{1,2})(?:[.:](\d{1,3}))?\]\s*/gy;

export function linesOf(text: string): string[] {
  return text.split(/\r\n?|\n/).flatMap((line) => line.trim() || []);
}

export function synchronized(lines: readonly LyricLine[]): Lyrics | undefined {
  return lines.length > 0
    ? { lines: lines.toSorted((one, other) => one.time - other.time), synchronized: true }
    : undefined;
}

export function parseLrc(lrc: string): Lyrics | undefined {
  return synchronized(
    linesOf(lrc).flatMap((line) => {
      const text = line.replace(TIME_TAG, "");
      const tags = text ? [...line.matchAll(TIME_TAG)] : [];
      return tags.map(([, minutes, seconds, fraction = 0]) => ({
        time: Number(minutes) * 60 + Number(`${seconds}.${fraction}`),
        text,
      }));
    }),
  );
}

/** Parses LRC files, and other texts as lines without times. */
export function parseLyrics(text: string): Lyrics | undefined {
  const lines = linesOf(text).map((line) => ({ time: 0, text: line }));
  return parseLrc(text) ?? (lines.length > 0 ? { lines, synchronized: false } : undefined);
}

/** The index of the current line, or -1. */
export function currentLineIndex(lyrics: Lyrics | undefined, time: number): number {
  return lyrics?.synchronized ? lyrics.lines.findLastIndex((line) => line.time <= time) : -1;
}
