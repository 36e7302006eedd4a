import type { RefObject } from "react";
import { attachFiles } from "./intake.ts";

interface FilePickerProps {
  readonly draftId: string;
  /** The file input. Clicking on it opens the picker. */
  readonly inputRef: RefObject<HTMLInputElement | null>;
}

export function FilePicker({ draftId, inputRef }: FilePickerProps) {
  function take(input: HTMLInputElement) {
    attachFiles(draftId, [...(input.files ?? [])]);
    // Resets the field, so that the same file can be picked again.
    input.value = "";
  }
  return <input ref={inputRef} type="file" multiple hidden onChange={({ target }) => take(target)} />;
}
