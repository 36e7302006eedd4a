/** The pictures of a wish, with and without the controls to change them. */
import { type ChangeEvent, useEffect, useRef, useState } from "react";
import { MIB } from "../../../shared/index.ts";
import { Button, IconButton, toast } from "../../ui-kit/index.ts";
import { compressWishImage } from "./compress-wish-image.ts";
import { t } from "./texts.ts";
import type { WishPicture } from "./wish-draft.ts";
import { wishImageUrl } from "./wish-record.ts";
import styles from "./wishes.module.css";

const MAX_PICTURES = 6;
const MAX_MEGABYTES = 10;
const TYPES = ["image/png", "image/jpeg", "image/webp"];

interface WishImageThumbProps {
  readonly wishId: string;
  readonly imageId: string;
  readonly alt: string;
  readonly onImageClick: (url: string) => void;
}

export function WishImageThumb({ wishId, imageId, alt, onImageClick }: WishImageThumbProps) {
  const url = wishImageUrl(wishId, imageId);
  return (
    <button type="button" className={styles.thumb} onClick={() => onImageClick(url)}>
      <img src={url} alt={alt} loading="lazy" draggable={false} />
    </button>
  );
}

function NewPicture({ file, alt }: { readonly file: File; readonly alt: string }) {
  const [url, setUrl] = useState("");
  useEffect(() => {
    const made = URL.createObjectURL(file);
    setUrl(made);
    return () => URL.revokeObjectURL(made);
  }, [file]);
  return url && <img src={url} alt={alt} draggable={false} />;
}

/** The files that can be added. For each of the others, the person is told why it can't. */
async function fitting(files: readonly File[]): Promise<File[]> {
  const pictures = await Promise.all(
    files.map(async (file) => {
      if (!TYPES.includes(file.type)) {
        toast(t.notAPicture(file), { tone: "warning" });
        return [];
      }
      const picture = await compressWishImage(file);
      if (picture.size <= MAX_MEGABYTES * MIB) return picture;
      toast(t.pictureTooLarge({ name: file.name, size: MAX_MEGABYTES }), { tone: "warning" });
      return [];
    }),
  );
  return pictures.flat();
}

interface PicturesFieldProps {
  /** The wish to which the pictures belong, if it exists already. */
  readonly wishId: string | undefined;
  readonly pictures: readonly WishPicture[];
  readonly onChange: (change: (before: readonly WishPicture[]) => readonly WishPicture[]) => void;
}

export function PicturesField({ wishId, pictures, onChange }: PicturesFieldProps) {
  const input = useRef<HTMLInputElement>(null);
  const [isAdding, setAdding] = useState(false);
  async function take({ target }: ChangeEvent<HTMLInputElement>) {
    const files = [...(target.files ?? [])];
    // Resets the field, so that the same files can be picked again.
    target.value = "";
    if (files.length > MAX_PICTURES - pictures.length)
      toast(t.tooManyPictures({ count: MAX_PICTURES }), { tone: "warning" });
    setAdding(true);
    const added = await fitting(files.slice(0, MAX_PICTURES - pictures.length));
    setAdding(false);
    onChange((before) => [...before, ...added.map((file) => ({ file }))]);
  }
  return (
    <div className={styles.chosen}>
      {pictures.map((picture, at) => {
        const alt = t.picture({ n: at + 1 });
        return (
          <div key={"id" in picture ? picture.id : `${picture.file.name}-${at}`} className={styles.thumb}>
            {"id" in picture ? (
              <img src={wishImageUrl(wishId ?? "", picture.id)} alt={alt} draggable={false} />
            ) : (
              <NewPicture file={picture.file} alt={alt} />
            )}
            <IconButton
              icon="close"
              size="xs"
              label={t.removePicture({ name: alt })}
              className={styles.remove}
              onClick={() => onChange((before) => before.filter((one) => one !== picture))}
            />
          </div>
        );
      })}
      {pictures.length < MAX_PICTURES && (
        <Button icon="addImage" loading={isAdding} onClick={() => input.current?.click()}>
          {t.addPicture()}
        </Button>
      )}
      <input ref={input} type="file" accept={TYPES.join()} multiple hidden onChange={take} />
      <small>{t.picturesHint({ count: MAX_PICTURES })}</small>
    </div>
  );
}
