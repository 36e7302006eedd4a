import type { OpenedCopyAccess } from "../../../../pptx-runtime/mcp/index.ts";
import type { Editor } from "../state/editor.ts";
import type { SlidesHost } from "../state/host.ts";

/** A document that an editor shows, or is about to, as the agent server is told of it. */
export function describeCopy(host: SlidesHost, editor: Editor, access: string, workingPath: string): OpenedCopyAccess {
  return {
    sourceAccessToken: access,
    documentId: host.workspace.documentMetrics(access).documentId,
    workingPath,
    surface: { webContentsId: editor.id, viewEpoch: editor.viewEpoch },
  };
}
