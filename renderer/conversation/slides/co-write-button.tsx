import { useRef, useState } from "react";
import { Button } from "../../ui-kit/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { uploadPptxForCopy } from "./copies.ts";
import { t } from "./texts.ts";

export function CoWriteButton() {
  const picker = useRef<HTMLInputElement>(null);
  const [isUploading, setUploading] = useState(false);
  async function upload(input: HTMLInputElement) {
    const [file] = input.files ?? [];
    // Resets the field, so that the same file can be picked again.
    input.value = "";
    if (!file) return;
    setUploading(true);
    await uploadPptxForCopy(file).catch((error) => reportErrorToast(error, { fallbackTitle: t.coWriteFailed() }));
    setUploading(false);
  }
  return (
    <>
      <Button variant="ghost" icon="fileSlides" loading={isUploading} onClick={() => picker.current?.click()}>
        {t.coWrite()}
      </Button>
      <input ref={picker} type="file" accept=".pptx" hidden onChange={({ target }) => upload(target)} />
    </>
  );
}
