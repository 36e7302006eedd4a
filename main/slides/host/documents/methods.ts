/** Handles the page's requests to open and save documents. They never run while the page is being rebuilt. */
import { flushEditor } from "../flush/flush.ts";
import type { PlatformCall, PlatformMethods } from "../platform/methods.ts";
import { saveForUser } from "./save.ts";
import { type SaveAnswer, saveAs } from "./save-as.ts";
import { type DocumentChoice, switchDocument } from "./switch.ts";

export const documentMethods = {
  openPptx: (call, fitWidthPx) => open(call, { kind: "picker" }, fitWidthPx),
  openPptxPath: (call, alias, fitWidthPx) => open(call, { kind: "path-alias", alias }, fitWidthPx),
  newBlank: (call, fitWidthPx) => open(call, { kind: "blank" }, fitWidthPx),
  consumePendingOpen: (call, fitWidthPx) => open(call, { kind: "current" }, fitWidthPx),
  getRecentFiles: ({ host }) => host.recentFiles.list(),
  saveAs: ({ host, editor, accessToken }, name) =>
    host.reloads.runBlocking(editor.id, async () => {
      await flushEditor(host, editor, "save-as");
      return saveAs(host, editor, accessToken, { name });
    }),
} satisfies PlatformMethods;

export function save({ host, editor, accessToken }: PlatformCall): Promise<SaveAnswer> {
  return host.reloads.runBlocking(editor.id, async () => {
    await flushEditor(host, editor, "save");
    return saveForUser(host, editor, accessToken);
  });
}

function open(
  { host, editor, context: { expectedRevision } }: PlatformCall,
  choice: DocumentChoice,
  fitWidthPx: number,
) {
  if (expectedRevision === undefined) throw new Error("Opening a document requires the hidden expected revision");
  return host.reloads.runBlocking(editor.id, () =>
    switchDocument(host, editor, { ...choice, fitWidthPx, expectedRevision }),
  );
}
