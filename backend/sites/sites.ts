/** Stores the person's sites. All pages are notified of changes. */
import { rm } from "node:fs/promises";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { SITE_INDEX, type Site, type SitePlace } from "../../shared/conversation/index.ts";
import { compact } from "../../shared/index.ts";
import { type Backend, refuse } from "../base/index.ts";
import { oldestKeptRevision, revisionFolder, siteFolder } from "../files/index.ts";
import { findThread } from "../threads/index.ts";

type StoredSite = Omit<Site, "coverRevision">;

const SELECT = "SELECT json_set(record, '$.coverRevision', cover_revision) FROM sites";

function selectSites(backend: Backend, condition: string, ...values: string[]): Site[] {
  return backend.store
    .records<Site & { coverRevision: number | null }>(`${SELECT} ${condition}`, ...values)
    .map(({ coverRevision, threadId, ...site }) => {
      const thread = threadId === undefined ? undefined : findThread(backend, threadId);
      return compact({
        ...site,
        coverRevision: coverRevision ?? undefined,
        threadId: thread?.deletedAt === undefined ? thread?.id : undefined,
      });
    });
}

/** The sites, with the latest first. */
export function allSites(backend: Backend): Site[] {
  return selectSites(backend, "ORDER BY record ->> 'updatedAt' DESC");
}

export function findSite(backend: Backend, id: string): Site | undefined {
  return selectSites(backend, "WHERE id = ?", id)[0];
}

export function siteById(backend: Backend, id: string): Site {
  return findSite(backend, id) ?? refuse("SITE_NOT_FOUND");
}

export function saveSite({ store, pages }: Backend, site: StoredSite): void {
  store.run(
    "INSERT INTO sites (id, record) VALUES (?, ?) ON CONFLICT (id) DO UPDATE SET record = excluded.record",
    site.id,
    JSON.stringify(site),
  );
  pages.emit("sites_changed", {});
}

export function changeSite(backend: Backend, id: string, change: Partial<Pick<Site, "name" | "favorite">>): Site {
  const { coverRevision: _, ...site } = siteById(backend, id);
  saveSite(backend, { ...site, ...compact(change) });
  return siteById(backend, id);
}

/** Deletes a site, files first: if one of them is in use, the site is still listed and can be deleted again. */
export async function deleteSite(backend: Backend, id: string): Promise<void> {
  const { revision: newest } = siteById(backend, id);
  const revisions = Array.from({ length: newest }, (_, index) => revisionFolder(backend.settings, id, index + 1));
  for (const folder of [siteFolder(backend.settings, id), ...revisions])
    await rm(folder, { recursive: true, force: true });
  backend.store.run("DELETE FROM sites WHERE id = ?", id);
  backend.pages.emit("sites_changed", {});
}

/** The folder of a revision. If it was deleted, this is the next one that still exists. */
export function sitePlace(backend: Backend, id: string, wanted?: number): SitePlace {
  const { name, revision: newest } = siteById(backend, id);
  if (wanted !== undefined && (wanted < 1 || wanted > newest)) refuse("SITE_NOT_FOUND");
  const revision = Math.max(wanted ?? newest, oldestKeptRevision(newest));
  const folder = revisionFolder(backend.settings, id, revision);
  return { name, revision, folder, localUrl: pathToFileURL(join(folder, SITE_INDEX)).href };
}

export function saveCover({ store, pages }: Backend, id: string, revision: number, picture: Uint8Array): void {
  store.run("UPDATE sites SET cover = ?, cover_revision = ? WHERE id = ?", picture, revision, id);
  pages.emit("sites_changed", {});
}

export function coverOf({ store }: Backend, id: string): Uint8Array | undefined {
  const [cover] = store.values("SELECT cover FROM sites WHERE id = ?", id);
  return cover instanceof Uint8Array ? cover : undefined;
}
