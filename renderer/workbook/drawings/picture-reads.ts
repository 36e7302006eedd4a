/** Reads the pictures of a workbook from the host when they are first needed. */
import { isMetafileType, metafileToDataUrl } from "../../metafiles/index.ts";
import { originalVisualId } from "../journal/index.ts";

interface Read {
  readonly url: Promise<string | undefined>;
  /** The picture, after it was read. */
  known?: string | undefined;
}

/** The pictures that were read. They are kept, since each may be drawn in several panes, and again after scrolling. */
const reads = new Map<string, Read>();
const MAX_KEPT = 200;

/** For each session, the ids in the saved file of objects that have other ids in the view. */
const fileIds = new Map<string, ReadonlyMap<string, string>>();

/** The id of an object in the file. Until a copied sheet is saved, its pictures are read from the original sheet. */
export function idInFile(sessionId: string, visualId: string): string {
  const known = fileIds.get(sessionId)?.get(visualId);
  const source = originalVisualId(visualId);
  return known ?? (source === undefined ? visualId : idInFile(sessionId, source));
}

const keyOf = (sessionId: string, visualId: string) => `${sessionId} ${visualId}`;

async function readMedia(sessionId: string, visualId: string): Promise<string | undefined> {
  const { mediaType, base64 } = await window.workbookHost.readWorkbookMedia({
    sessionId,
    visualId: idInFile(sessionId, visualId),
  });
  if (!isMetafileType(mediaType)) return `data:${mediaType};base64,${base64}`;
  const bytes = Uint8Array.from(atob(base64), (character) => character.charCodeAt(0));
  return (await metafileToDataUrl(bytes, mediaType)) ?? undefined;
}

function keep(key: string, read: Read): void {
  reads.set(key, read);
  const [oldest] = reads.keys();
  if (reads.size > MAX_KEPT && oldest !== undefined) reads.delete(oldest);
}

/** Reads a picture as a data URL. Undefined if it can't be displayed. */
export function readPicture(sessionId: string, visualId: string): Promise<string | undefined> {
  const key = keyOf(sessionId, visualId);
  const running = reads.get(key);
  if (running) return running.url;
  const read: Read = { url: readMedia(sessionId, visualId) };
  read.url.then(
    (url) => {
      read.known = url;
    },
    // After an error, the picture is read again the next time.
    () => reads.delete(key),
  );
  keep(key, read);
  return read.url;
}

/** A picture that was already read, as is the case if it was on the screen. */
export function pictureInMemory(sessionId: string, visualId: string): string | undefined {
  return reads.get(keyOf(sessionId, visualId))?.known;
}

/** Keeps the pictures after a save, which reopens the file with the same ones. */
export function keepPictures(
  from: string,
  to: string,
  idsInFile: ReadonlyMap<string, string>,
  added: ReadonlyMap<string, string>,
): void {
  fileIds.delete(from);
  fileIds.set(to, idsInFile);
  for (const visualId of idsInFile.keys()) {
    const [known, own] = [reads.get(keyOf(from, visualId)), added.get(visualId)];
    if (known) keep(keyOf(to, visualId), known);
    else if (own !== undefined) keep(keyOf(to, visualId), { url: Promise.resolve(own), known: own });
    reads.delete(keyOf(from, visualId));
  }
}
