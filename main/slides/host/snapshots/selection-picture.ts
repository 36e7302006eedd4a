/** Draws the person's selection as it appears in the editor. */
import { collectNodeInfos, turnedAbout, unionRect } from "../../../../pptx-runtime/analysis/index.ts";
import type { SelectionPicture } from "../../../../shared/surfaces/index.ts";
import type { HostedEditorIdentity } from "../../../editor-surface/index.ts";
import type { SlidesHost } from "../state/host.ts";
import { findHosted } from "../state/hosted.ts";
import { requestSlideSnapshot } from "./slide-snapshot.ts";

/** Draws the selection. Undefined if nothing is selected on that slide. */
export async function drawSelection(
  host: SlidesHost,
  identity: HostedEditorIdentity,
): Promise<SelectionPicture | undefined> {
  const hosted = findHosted(host, identity);
  const { accessToken, viewToken } = (hosted && host.registry.getForHost(hosted.editor.id)) ?? {};
  if (!accessToken || !viewToken) return undefined;
  const { page } = host.workspace.inspectView(viewToken);
  const selected = new Set(host.workspace.selectionEditRefs(viewToken).map(({ toolId }) => toolId));
  const slide = host.workspace.renderSlide(accessToken, page);
  const region = unionRect(
    collectNodeInfos(slide)
      .filter(({ id }) => selected.has(id))
      .map((info) => turnedAbout(info, info, info.rotation)),
  );
  if (!region) return undefined;
  const { documentId } = host.workspace.documentMetrics(accessToken);
  const { pngBase64 } = await requestSlideSnapshot(host, documentId, slide);
  return { pngBase64, region };
}
