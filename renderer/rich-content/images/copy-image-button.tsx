import { Button } from "../../ui-kit/index.ts";
import { useCopy } from "../use-copy.ts";
import styles from "./images.module.css";

/** The clipboard only supports PNG. Pictures of other sites can only be read if these allow it. */
async function copyImage(url: string): Promise<boolean> {
  try {
    const image = Object.assign(new Image(), { crossOrigin: "anonymous", referrerPolicy: "no-referrer", src: url });
    await image.decode();
    const canvas = new OffscreenCanvas(image.naturalWidth, image.naturalHeight);
    canvas.getContext("2d")?.drawImage(image, 0, 0);
    await navigator.clipboard.write([new ClipboardItem({ "image/png": await canvas.convertToBlob() })]);
    return true;
  } catch {
    return false;
  }
}

/** Positioned at the top right corner of its parent, and visible while the pointer is over it. */
export function CopyImageButton({ url }: { readonly url: string }) {
  const { copied, copy } = useCopy(2000);
  return (
    <Button
      data-density="compact"
      className={styles.copy}
      title={copied ? "Copied!" : "Copy image"}
      onClick={() => copy(url, () => copyImage(url))}
    >
      {copied ? "Copied!" : "Copy"}
    </Button>
  );
}
