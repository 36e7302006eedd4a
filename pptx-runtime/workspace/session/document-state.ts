/** A published state never changes, so every edit and every preview works on a copy. */
import { isDeepStrictEqual } from "node:util";
import { type PackageArchive, parseMasterPart, type SlideModel } from "../../file/index.ts";
import { cloneOpened, cloneSlide, forkOpenedForOps, forkPartsForOps } from "../../ops/index.ts";
import type { DocumentState } from "../../persistence/index.ts";

const SHARED_PART_RE = /^ppt\/(?:theme|slideLayouts|slideMasters)\//;
const LOOK_PART_RE = /^ppt\/(?:theme|slideLayouts|slideMasters|media|fonts)\//;

/** A copy that exactly these ops may write into. It shares all that they don't touch. */
export function forkDocumentStateForOps(state: DocumentState, ops: readonly unknown[]): DocumentState {
  return {
    ...state,
    opened: forkOpenedForOps(state.opened, ops),
    parsedParts: forkPartsForOps(state.parsedParts, ops),
  };
}

/** A copy that anything may write into. */
export function cloneFullDocumentState(state: DocumentState): DocumentState {
  const parsedParts = new Map([...state.parsedParts].map(([path, part]) => [path, cloneSlide(part)]));
  return { ...state, opened: cloneOpened(state.opened), parsedParts };
}

/** What stands for a state's content: every fork has an archive of its own, which it keeps through the history. */
export function versionOf(state: DocumentState): PackageArchive {
  return state.opened.archive;
}

/** Whether the two differ in what all pages share: their size, a theme, a master or a layout. */
export function sharedContentDiffers({ opened: a }: DocumentState, { opened: b }: DocumentState): boolean {
  const differs = (path: string) => {
    const [ours, theirs] = [a.archive.readBytes(path), b.archive.readBytes(path)];
    return !ours || !theirs || Buffer.compare(ours, theirs) !== 0;
  };
  return (
    !isDeepStrictEqual(a.deck.size, b.deck.size) ||
    a.archive.entries.changedSince(b.archive.entries).some((path) => SHARED_PART_RE.test(path) && differs(path))
  );
}

/** As above and for pictures too, but parts that are only added count for nothing: no slide has shown them yet. */
export function replacesSharedContent({ opened: before }: DocumentState, { opened: now }: DocumentState): boolean {
  const [earlier, later] = [before.archive.entries, now.archive.entries];
  return (
    !isDeepStrictEqual(before.deck.size, now.deck.size) ||
    later.changedSince(earlier).some((path) => LOOK_PART_RE.test(path) && earlier.get(path) !== undefined)
  );
}

/** A fresh model of a master or layout; absent when the part is missing or too damaged to parse. */
export function readablePart(archive: PackageArchive, partPath: string): SlideModel | undefined {
  try {
    return parseMasterPart(archive, partPath);
  } catch {
    return undefined;
  }
}
