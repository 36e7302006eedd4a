import { useState } from "react";
import { useMedia, WebFileOffer } from "../../rich-content/index.ts";
import { Icon } from "../../ui-kit/index.ts";
import styles from "./markdown.module.css";
import { t } from "./texts.ts";

interface InlineImageProps {
  readonly src?: string;
  readonly alt?: string;
  readonly title?: string;
}

export function ReportInlineImage({ src = "", alt = "", title }: InlineImageProps) {
  const media = useMedia(src);
  const url = media.status === "ready" ? media.src : undefined;
  const [outcome, setOutcome] = useState<{ readonly url: string; readonly ok: boolean }>();
  // Each revision of the report asks for it anew. The one that is there stays meanwhile, and the text with it.
  const isLoading = !outcome?.ok && outcome?.url !== url;
  if (media.status === "unasked") return <WebFileOffer media={media} label={alt} />;
  if (!url || (!isLoading && !outcome?.ok)) {
    return (
      <span className={styles.noImage} title={src}>
        <Icon name="image" />
        {alt || t.imageFailed()}
      </span>
    );
  }
  return (
    <>
      {isLoading && <span role="img" aria-label={alt || t.imageLoading()} className={styles.comingImage} />}
      <img
        src={url}
        alt={alt}
        title={title}
        hidden={isLoading}
        className={styles.image}
        referrerPolicy="no-referrer"
        onLoad={() => setOutcome({ url, ok: true })}
        onError={() => setOutcome({ url, ok: false })}
      />
    </>
  );
}
