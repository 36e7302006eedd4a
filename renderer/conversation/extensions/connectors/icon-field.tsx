import { type ChangeEvent, useEffect, useRef, useState } from "react";
import { Button, Field, toast } from "../../../ui-kit/index.ts";
import { ConnectorIcon } from "./connector-icon.tsx";
import { t } from "./texts.ts";

const TYPES = ["image/png", "image/jpeg", "image/jpg"];
const MAX_BYTES = 200 * 1024;
const MAX_SIDE = 1024;

function refuse(title: string, message: string): false {
  toast(message, { tone: "error", title, duration: 5000 });
  return false;
}

/** Whether a file can be a connector's icon. If not, the person is told why. */
async function pickConnectorIcon(file: File): Promise<boolean> {
  if (!TYPES.includes(file.type)) return refuse(t.iconType(), t.iconTypeText());
  if (file.size > MAX_BYTES) return refuse(t.iconSize(), t.iconSizeText());
  const picture = await createImageBitmap(file).catch(() => undefined);
  if (!picture) return refuse(t.iconFailed(), t.iconFailedText());
  const { width, height } = picture;
  picture.close();
  return Math.max(width, height) <= MAX_SIDE || refuse(t.iconSides(), t.iconSidesText({ width, height }));
}

interface IconFieldProps {
  /** The address of the stored icon. */
  readonly iconUrl: string;
  readonly name: string;
  readonly onChange: (file: File) => void;
}

export function IconField({ iconUrl, name, onChange }: IconFieldProps) {
  const input = useRef<HTMLInputElement>(null);
  const [preview, setPreview] = useState("");
  useEffect(() => () => URL.revokeObjectURL(preview), [preview]);
  async function take({ target }: ChangeEvent<HTMLInputElement>) {
    const file = target.files?.[0];
    target.value = "";
    if (!file || !(await pickConnectorIcon(file))) return;
    setPreview(URL.createObjectURL(file));
    onChange(file);
  }
  return (
    <Field label={t.icon()}>
      <ConnectorIcon iconUrl={preview || iconUrl} name={name} size={32} />
      <Button onClick={() => input.current?.click()}>{t.chooseIcon()}</Button>
      <input ref={input} type="file" accept={TYPES.join()} hidden onChange={take} />
    </Field>
  );
}
