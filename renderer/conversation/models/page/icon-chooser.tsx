import { type ChangeEvent, useRef } from "react";
import { Button, toast } from "../../../ui-kit/index.ts";
import { ModelIcon } from "../model-badge.tsx";
import styles from "./models.module.css";
import { t } from "./texts.ts";

const TYPES = ["image/png", "image/jpeg", "image/jpg"];
const MAX_BYTES = 200 * 1024;
/** In pixels. This is enough for the largest icon on a high-resolution screen. */
const SIDE = 96;

function refuse(title: string | undefined, message: string): undefined {
  toast(message, { tone: "error", title, duration: 3000 });
}

/** The middle square of a picture as a data address. Returns undefined if the file isn't a picture. */
async function pickModelIcon(file: File): Promise<string | undefined> {
  if (!TYPES.includes(file.type)) return refuse(t.iconTypeTitle(), t.iconType());
  if (file.size > MAX_BYTES) return refuse(t.iconSizeTitle(), t.iconSize());
  const picture = await createImageBitmap(file).catch(() => undefined);
  if (!picture) return refuse(undefined, t.iconFailed());
  const { width, height } = picture;
  const side = Math.min(width, height);
  const canvas = Object.assign(document.createElement("canvas"), { width: SIDE, height: SIDE });
  canvas.getContext("2d")?.drawImage(picture, (width - side) / 2, (height - side) / 2, side, side, 0, 0, SIDE, SIDE);
  return canvas.toDataURL();
}

export function IconChooser({ icon, onChange }: { readonly icon: string; readonly onChange: (icon: string) => void }) {
  const input = useRef<HTMLInputElement>(null);
  async function take({ target }: ChangeEvent<HTMLInputElement>) {
    const file = target.files?.[0];
    target.value = "";
    const picked = file && (await pickModelIcon(file));
    if (picked) onChange(picked);
  }
  return (
    <>
      <span className={styles.icon}>
        <ModelIcon model={{ icon }} size={icon ? 32 : 18} />
      </span>
      <Button onClick={() => input.current?.click()}>{t.chooseIcon()}</Button>
      {icon && (
        <Button variant="link" onClick={() => onChange("")}>
          {t.removeIcon()}
        </Button>
      )}
      <input ref={input} type="file" accept={TYPES.join()} hidden onChange={take} />
    </>
  );
}
