import { folderOf, isSamePath, stemOf } from "../../../shared/index.ts";
import type { GeneratedFileEntry } from "./generated-files.ts";

interface AudioCompanions {
  readonly coverPath?: string;
  readonly lyricsPath?: string;
}

const COVER = /^(cover|folder|front|封面)/i;

/**
 * Finds a cover and lyrics in the folder of each audio file. These get no cards of their own, so a picture counts as a
 * cover only if its name says so.
 */
export function pairAudioCompanions(entries: readonly GeneratedFileEntry[]) {
  const companions = new Map<string, AudioCompanions>();
  const absorbed = new Set<string>();
  const audios = entries.filter(({ kind }) => kind === "audio");
  const belongsTo = (audio: GeneratedFileEntry, path: string) => stemOf(path).startsWith(stemOf(audio.path));

  function take(audio: GeneratedFileEntry, fits: (entry: GeneratedFileEntry) => boolean): string | undefined {
    const free = entries
      .filter((entry) => fits(entry) && !absorbed.has(entry.path))
      .map(({ path }) => path)
      .filter((path) => isSamePath(folderOf(path), folderOf(audio.path)));
    const taken = free.find((path) => belongsTo(audio, path)) ?? free[0];
    if (taken) absorbed.add(taken);
    return taken;
  }

  for (const audio of audios) {
    companions.set(audio.path, {
      coverPath: take(
        audio,
        ({ kind, path }) => kind === "image" && (belongsTo(audio, path) || COVER.test(stemOf(path))),
      ),
      lyricsPath: take(audio, ({ path }) => /\.lrc$/i.test(path)),
    });
  }
  return { companions, absorbed };
}
