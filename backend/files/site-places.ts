/** Where sites are stored: each has a folder in which agents work, and a copy of every revision. */
import { join } from "node:path";
import type { Settings } from "../base/index.ts";
import { pathFrom } from "./paths.ts";

const SITE_ID = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/;

function workspace({ dataRoot }: Settings): string {
  return join(dataRoot, "workspace");
}

/** The folder in which agents work on a site. */
export function siteFolder(settings: Settings, id: string): string {
  return join(workspace(settings), "sites", id);
}

export function revisionFolder(settings: Settings, id: string, revision: number): string {
  return join(workspace(settings), "site-releases", String(revision), id);
}

const KEPT_REVISIONS = 20;

/** The first of a site's revisions that is still kept. */
export function oldestKeptRevision(newest: number): number {
  return Math.max(1, newest - KEPT_REVISIONS + 1);
}

export function liesInSiteFolder(settings: Settings, path: string): boolean {
  const [sites, id = ""] = pathFrom(workspace(settings), path).split("/");
  return sites === "sites" && SITE_ID.test(id);
}

export function isRevisionFolder(settings: Settings, path: string): boolean {
  const [releases, revision = "", id = "", ...more] = pathFrom(workspace(settings), path).split("/");
  return releases === "site-releases" && /^\d+$/.test(revision) && SITE_ID.test(id) && more.length === 0;
}
