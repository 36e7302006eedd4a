import { Dialog } from "../../ui-kit/index.ts";
import { CopyImageButton } from "./copy-image-button.tsx";
import styles from "./images.module.css";

interface ImagePreviewDialogProps {
  readonly url: string;
  readonly alt?: string;
  readonly caption?: string;
  readonly onClose: () => void;
}

export function ImagePreviewDialog({ url, alt, caption, onClose }: ImagePreviewDialogProps) {
  return (
    <Dialog title={alt || "Image preview"} width={1080} closesOnBackdrop onClose={onClose}>
      <figure className={styles.preview}>
        <img src={url} alt={alt ?? ""} referrerPolicy="no-referrer" />
        <CopyImageButton url={url} />
        {caption && <figcaption>{caption}</figcaption>}
      </figure>
    </Dialog>
  );
}
