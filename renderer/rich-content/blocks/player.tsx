import { useState } from "react";
import { useMediaSource } from "../addresses.ts";
import box from "../box.module.css";
import { t } from "../messages.ts";

/** The browser's own player. */
export function Player({ kind: Media, url, label }: { kind: "audio" | "video"; url: string; label?: string }) {
  const src = useMediaSource(url);
  const [failed, setFailed] = useState<string>();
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
