import type { OpenedCopyAccess } from "../../../../pptx-runtime/mcp/index.ts";
import type { Editor } from "../state/editor.ts";
import type { SlidesHost } from "../state/host.ts";

/** Describes a document for the agent server: one that an editor shows or is about to show. */
export function describeCopy(host: SlidesHost, editor: Editor, access: string, workingPath: string): OpenedCopyAccess {
  return {
    sourceAccessToken: access,
    documentId: host.workspace.documentMetrics(access).documentId,
    workingPath,
    surface: { webContentsId: editor.id, viewEpoch: editor.viewEpoch },
  };
}
