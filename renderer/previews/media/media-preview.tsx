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
  // Not before the element is on the page: React drops what it reports until then, be it its duration or its failure.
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

/** The browser streams the file, so it may be of any size. */
export function MediaPreview({ source }: PreviewProps) {
  return (
    <PreviewFrame>
      <Player key={source.revision} source={source} />
    </PreviewFrame>
  );
}
