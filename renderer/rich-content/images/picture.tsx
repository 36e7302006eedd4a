import { useContext, useState } from "react";
import { classNames, Icon } from "../../ui-kit/index.ts";
import { InsideLinkContext } from "../inline/text-options.ts";
import { useMedia } from "../media.ts";
import { CopyImageButton } from "./copy-image-button.tsx";
import { ImagePreviewDialog } from "./image-preview-dialog.tsx";
import styles from "./images.module.css";
import { WebFileOffer } from "./web-file-offer.tsx";

interface PictureProps {
  readonly url: string;
  readonly alt?: string;
  readonly title?: string;
  /** Fills the whole width, and crops the picture. */
  readonly cover?: boolean;
}

/** A picture in a message. A click enlarges it. If it can't be loaded, its description is shown. */
export function Picture({ url, alt = "", title, cover }: PictureProps) {
  const media = useMedia(url);
  const isInsideLink = useContext(InsideLinkContext);
  const [isEnlarged, setEnlarged] = useState(false);
  const [failed, setFailed] = useState<string>();
  if (media.status === "unasked") return <WebFileOffer media={media} label={alt} />;
  const src = media.status === "ready" ? media.src : undefined;
  if (!src || failed === src) {
    return (
      <span className={styles.missing} title={url}>
        <Icon name="image" />
        {alt}
      </span>
    );
  }
  const image = (
    <img
      src={src}
      alt={alt}
      title={title}
      className={styles.image}
      referrerPolicy="no-referrer"
      onError={() => setFailed(src)}
    />
  );
  if (isInsideLink) return image;
  return (
    <span className={classNames(styles.picture, cover && styles.cover)}>
      <button
        type="button"
        aria-label={`Enlarge ${alt || "image"}`}
        className={styles.enlarge}
        onClick={() => setEnlarged(true)}
      >
        {image}
      </button>
      <CopyImageButton url={src} />
      {isEnlarged && <ImagePreviewDialog url={src} alt={alt} caption={title} onClose={() => setEnlarged(false)} />}
    </span>
  );
}
