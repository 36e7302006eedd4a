import { useEffect, useState } from "react";
import type { VisualObject } from "../../../../shared/workbook/index.ts";
import { readPicture } from "../../drawings/index.ts";

interface Media {
  readonly url?: string | undefined;
  readonly unavailable: boolean;
}

const WAITING: Media = { unavailable: false };

/** Pictures are only read from an open file. */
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
