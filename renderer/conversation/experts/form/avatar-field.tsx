import { type ChangeEvent, useRef, useState } from "react";
import { Button, Field } from "../../../ui-kit/index.ts";
import { AgentAvatar } from "../../agents/index.ts";
import { callBackend } from "../../backend-access/index.ts";
import { describeError } from "../../notices/index.ts";
import { randomAvatar } from "../preset-avatars.ts";
import { t } from "../texts.ts";

const MAX_BYTES = 200 * 1024;

function readAsDataUrl(file: File): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(new Error(t.avatarUnreadable()));
    reader.readAsDataURL(file);
  });
}

interface AvatarFieldProps {
  readonly avatar: string;
  readonly displayName: string;
  readonly onChange: (avatar: string) => void;
}

export function AvatarField({ avatar, displayName, onChange }: AvatarFieldProps) {
  const input = useRef<HTMLInputElement>(null);
  const [isUploading, setUploading] = useState(false);
  const [error, setError] = useState<string>();

  async function upload({ target }: ChangeEvent<HTMLInputElement>) {
    const file = target.files?.[0];
    target.value = "";
    if (!file) return;
    if (file.size > MAX_BYTES) return setError(t.avatarTooLarge());
    setError(undefined);
    setUploading(true);
    try {
      onChange((await callBackend("uploadDataUrl", { body: { dataUrl: await readAsDataUrl(file) } })).url);
    } catch (reason) {
      setError(describeError(reason).message);
    }
    setUploading(false);
  }

  return (
    <Field label={t.avatar()} error={error}>
      <AgentAvatar agent={{ avatar, displayName }} size={56} />
      <Button loading={isUploading} onClick={() => input.current?.click()}>
        {isUploading ? t.uploading() : t.upload()}
      </Button>
      <Button
        variant="ghost"
        onClick={() => {
          setError(undefined);
          onChange(randomAvatar(avatar));
        }}
      >
        {t.random()}
      </Button>
      <input ref={input} type="file" accept="image/png,image/jpeg,image/gif,image/webp" hidden onChange={upload} />
    </Field>
  );
}
