/** Shows a file that is already open in its editor, since changes in two editors would conflict. */
import { emitHosted } from "../../../editor-surface/index.ts";
import type { Editor } from "../state/editor.ts";
import type { SlidesHost } from "../state/host.ts";
import { writingEditors } from "../state/lookups.ts";

/** Finds the editor of a file by its real path. An editor that couldn't open the file doesn't count. */
export function findEditorOf(host: SlidesHost, path: string): Editor | undefined {
  return writingEditors(host).find(({ file, openError }) => file.path === path && !openError);
}

/** Shows an editor in its own window, or in the conversation page, which then opens its thread. */
export function showOpenEditor({ hosted, window }: Editor): void {
  if (hosted) emitHosted(hosted, { kind: "opened-again" });
  else void window.focus();
}
