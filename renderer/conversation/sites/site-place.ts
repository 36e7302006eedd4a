import { SITE_INDEX, type SitePlace } from "../../../shared/conversation/index.ts";
import { resolveInProject } from "../../../shared/index.ts";
import { callBackend } from "../backend-access/index.ts";

/** A site. Without a revision, the newest one is meant. */
export interface SiteReference {
  readonly appId: string;
  readonly revision?: number | undefined;
}

export function placeOfSite({ appId, revision }: SiteReference, signal?: AbortSignal): Promise<SitePlace> {
  return callBackend("sitePreview", { params: { id: appId }, query: { revision } }, { signal });
}

/** The file with which the site begins. */
export function indexOf({ folder }: SitePlace) {
  return { path: resolveInProject(SITE_INDEX, folder) ?? SITE_INDEX, projectPath: folder };
}
