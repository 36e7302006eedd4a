import { useCallback, useState } from "react";
import { ImagePreviewDialog } from "../../rich-content/index.ts";
import { PlainPreview } from "../code/index.ts";
import { PreviewFrame, WhenLoaded } from "../frame.tsx";
import { type PreviewHost, usePreviewHost } from "../host.ts";
import styles from "../previews.module.css";
import { assertPreviewable, readPreviewBytes, useLoaded } from "../reading.ts";
import { fileUrl, type PreviewProps, type PreviewSource } from "../source.ts";
import { t } from "../texts.ts";

/** The picture is only shown in an `img`, in which an SVG can't run scripts or load files. */
async function pictureUrl(host: PreviewHost, source: PreviewSource, signal: AbortSignal): Promise<string> {
  assertPreviewable(source.size);
  const tiff = /\.tiff?$/i.test(source.name) ? await readPreviewBytes(host, source, signal) : undefined;
  try {
    const src = tiff ? (await import("./tiff.ts")).tiffAsPng(tiff) : fileUrl(source);
    await new Promise((onload, onerror) => Object.assign(new Image(), { onload, onerror, src }));
    return src;
  } catch (cause) {
    throw new Error(t.badImage(), { cause });
  }
}

export function ImagePreview({ source }: PreviewProps) {
  const host = usePreviewHost();
  const picture = useLoaded(useCallback((signal) => pictureUrl(host, source, signal), [host, source]));
  const isDrawing = /\.svg$/i.test(source.name);
  const [isEnlarged, setEnlarged] = useState(false);
  const enlarge = () => setEnlarged(true);
  // An SVG that takes too long to draw or is invalid is shown as text.
  if (isDrawing && picture.status === "error") return <PlainPreview source={source} />;
  const item = { id: "fullscreen", title: t.fullscreen(), icon: "fullscreen", onClick: enlarge } as const;
  return (
    <PreviewFrame items={picture.status === "ok" ? [item] : []}>
      <WhenLoaded loaded={picture}>
        {(url) => (
          <>
            <button type="button" className={styles.picture} onClick={enlarge}>
              <img src={url} alt={source.name} />
            </button>
            {isEnlarged && <ImagePreviewDialog url={url} alt={source.name} onClose={() => setEnlarged(false)} />}
          </>
        )}
      </WhenLoaded>
    </PreviewFrame>
  );
}
