import { useEffect, useState } from "react";
import { PreviewFailure, PreviewFrame } from "../frame.tsx";
import { previewKindOf } from "../preview-kind.ts";
import { fileUrl, type PreviewProps } from "../source.ts";
import { AudioPreview } from "./audio-preview.tsx";
import styles from "./media.module.css";
import { t } from "./texts.ts";

function Player({ source }: PreviewProps) {
  const [hasFailed, setFailed] = useState(false);
  const [src, setSrc] = useState<string>();
  // The address is set only when the element is on the page. React would miss earlier events, such as the duration or
  // an error.
  useEffect(() => setSrc(fileUrl(source)), [source]);
  const fail = () => setFailed(true);
  if (hasFailed) return <PreviewFailure message={t.cannotPlay()} />;
  if (previewKindOf(source.name) === "audio") return <AudioPreview source={source} src={src} onError={fail} />;
  return (
    <section aria-label={source.name} className={styles.video}>
      {/* biome-ignore lint/a11y/useMediaCaption: a file brings its own captions, or has none */}
      <video src={src} controls preload="metadata" onError={fail} />
    </section>
  );
}

/** Plays audio and video. The browser streams the file, so its size isn't limited. */
export function MediaPreview({ source }: PreviewProps) {
  return (
    <PreviewFrame>
      <Player key={source.revision} source={source} />
    </PreviewFrame>
  );
}
