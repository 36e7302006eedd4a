import { useState } from "react";
import box from "../box.module.css";
import { WebFileOffer } from "../images/web-file-offer.tsx";
import { useMedia } from "../media.ts";
import { t } from "../texts.ts";

/** The browser's audio or video player. */
export function Player({ kind: Media, url, label }: { kind: "audio" | "video"; url: string; label?: string }) {
  const media = useMedia(url);
  const [failed, setFailed] = useState<string>();
  if (media.status === "unasked") return <WebFileOffer media={media} label={label || t[Media]()} />;
  if (media.status === "loading") return <div className={box.notice}>{t.arriving()}</div>;
  const src = media.status === "ready" ? media.src : undefined;
  if (!src || failed === src) return <div className={box.notice}>{t.mediaFailed()}</div>;
  return (
    <Media
      src={src}
      controls
      preload="metadata"
      aria-label={label || t[Media]()}
      style={{ display: "block", width: "100%" }}
      onError={() => setFailed(src)}
    />
  );
}
