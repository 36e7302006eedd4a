/** The pictures of a workbook, read from its host when they are first shown. */
import { useEffect, useState } from "react";
import type { VisualObject } from "../../../../shared/workbook/index.ts";
import { isMetafileType, metafileToDataUrl } from "../../../metafiles/index.ts";

interface Media {
  readonly url?: string | undefined;
  readonly unavailable: boolean;
}

const WAITING: Media = { unavailable: false };

/** A picture may be drawn in several panes, and again after each scroll. */
const reads = new Map<string, Promise<string | undefined>>();
const MOST_KEPT = 200;

async function readMedia(sessionId: string, visualId: string): Promise<string | undefined> {
  const { mediaType, base64 } = await window.workbookHost.readWorkbookMedia({ sessionId, visualId });
  if (!isMetafileType(mediaType)) return `data:${mediaType};base64,${base64}`;
  const bytes = Uint8Array.from(atob(base64), (character) => character.charCodeAt(0));
  return (await metafileToDataUrl(bytes, mediaType)) ?? undefined;
}

/** As a data URL; nothing for one that can't be shown. */
export function readPicture(sessionId: string, visualId: string): Promise<string | undefined> {
  const key = `${sessionId} ${visualId}`;
  const running = reads.get(key);
  if (running) return running;
  const read = readMedia(sessionId, visualId);
  // A picture that could not be read may be there at the next try.
  read.catch(() => reads.delete(key));
  reads.set(key, read);
  const [oldest] = reads.keys();
  if (reads.size > MOST_KEPT && oldest !== undefined) reads.delete(oldest);
  return read;
}

/** Without a session nothing is read. */
export function useWorkbookMedia(sessionId: string | undefined, visualId: string): Media {
  const [media, setMedia] = useState(WAITING);
  useEffect(() => {
    if (sessionId === undefined) return;
    let isWanted = true;
    setMedia(WAITING);
    readPicture(sessionId, visualId).then(
      (url) => isWanted && setMedia({ url, unavailable: url === undefined }),
      (error: unknown) => {
        console.warn(`workbook media unavailable (${visualId})`, error);
        if (isWanted) setMedia({ unavailable: true });
      },
    );
    return () => {
      isWanted = false;
    };
  }, [sessionId, visualId]);
  return media;
}

export type PictureVisual = Pick<VisualObject, "id" | "name" | "mediaDataUrl" | "flipH" | "flipV">;
