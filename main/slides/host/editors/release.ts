/** Releases an editor's page. Each concern that stores data for a view deletes it here. */
import { ended } from "../../../../shared/index.ts";
import { releaseAiView } from "../ai/services.ts";
import type { Editor } from "../state/editor.ts";
import type { SlidesHost } from "../state/host.ts";

/** Revokes a page's binding. No message of the page is accepted afterwards. */
function revokeRendererBinding(host: SlidesHost, { id }: Editor): void {
  host.router.releaseBinding(id, host.registry.getForHost(id)?.accessToken);
  host.registry.revoke(id);
  host.playback.revokeView(id);
  void ended(host.presentations.end(id));
  releaseAiView(host, id);
}

/** Destroys an editor without a question, and closes its window if it has one. The caller closes the access. */
export function destroyEditor(host: SlidesHost, editor: Editor): void {
  if (!host.editors.delete(editor.id)) return;
  if (host.lastFocused === editor) host.lastFocused = undefined;
  revokeRendererBinding(host, editor);
  host.reloads.discard(editor.id);
  if (editor.hosted) host.hosted.delete(editor.hosted.identity.handle);
  editor.hosted?.close?.end();
  host.trustedInput.revoke(editor.id);
  host.assistantPresses.revoke(editor.id);
  host.displayCapture.revoke(editor.id);
  host.api.releaseView(editor.id);
  void ended(host.streams.revokeView(editor.id));
  const what = editor.hosted ? "hosted PPTX" : "output-copy editor";
  editor.mounted.reject(new Error(`The ${what} was closed before opening completed`));
  editor.flush?.fail(new Error("The Slides View was destroyed during flush"));
  editor.page.close();
  if (host.editors.size === 0 && host.phase === "active") host.options.onLastEditorClosed?.();
}

/** Removes a crashed page's view from the workspace. False if the page never had a document. */
export async function containAccess(host: SlidesHost, editor: Editor): Promise<boolean> {
  const { accessToken, viewToken } = host.registry.getForHost(editor.id) ?? {};
  if (accessToken === undefined || viewToken === undefined) return false;
  await host.workspace.containRendererCrash(accessToken, viewToken);
  editor.containedAccess = accessToken;
  editor.mounted.reject(new Error("The PPTX view changed before opening completed"));
  revokeRendererBinding(host, editor);
  return true;
}
