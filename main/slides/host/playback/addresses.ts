import type { Unsubscribe } from "@quorvel/desktop";
import type { SlidesApiCallContext } from "../../../../pptx-runtime/page-service/index.ts";
import type { MediaResource } from "../../../../pptx-runtime/workspace/index.ts";
import type { SlidesHost } from "../state/host.ts";
import { PPTX_MEDIA_SCHEME } from "./media-broker.ts";

export function serveMedia({ session, playback }: SlidesHost): Unsubscribe {
  session.handleScheme(PPTX_MEDIA_SCHEME, (request) => playback.handle(request));
  return () => {
    session.unhandleScheme(PPTX_MEDIA_SCHEME);
    playback.dispose();
  };
}

/** Issues an address for a video or a sound, which is valid for as long as the element's content is unchanged. */
export function issueMediaAddress(
  { registry, workspace, playback }: SlidesHost,
  { mime, bytes, slideIndex, elementId, contentHash }: Extract<MediaResource, { kind: "embedded" }>,
  { viewPageId: owner, viewToken }: SlidesApiCallContext,
): string {
  const entry = registry.getForHost(owner);
  if (!entry || entry.viewToken !== viewToken) throw new Error("MEDIA_RESOURCE_BINDING_INVALID");
  const access = registry.requireAccess(entry);
  const isCurrent = () => {
    const now = workspace.readMediaResource(access, slideIndex, elementId);
    return now?.kind === "embedded" && now.contentHash === contentHash;
  };
  return playback.issue({ owner, viewToken, mime, bytes, isCurrent });
}
