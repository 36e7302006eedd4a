import { useRef } from "react";
import { IconButton, keepFocus } from "../../ui-kit/index.ts";
import { attachFiles } from "./intake.ts";
import { t } from "./texts.ts";

export function AttachButton({ draftId }: { readonly draftId: string }) {
  const picker = useRef<HTMLInputElement>(null);
  function take(input: HTMLInputElement) {
    attachFiles(draftId, [...(input.files ?? [])]);
    // So that the same file can be picked again.
    input.value = "";
  }
  return (
    <>
      <IconButton icon="attach" label={t.attach()} onMouseDown={keepFocus} onClick={() => picker.current?.click()} />
      <input ref={picker} type="file" multiple hidden onChange={({ target }) => take(target)} />
    </>
  );
}
