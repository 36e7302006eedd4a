/** Releases revisions of web pages: copies that a browser can show independently, and that never change. */
import { randomUUID } from "node:crypto";
import { cp, lstat, readFile, rm, stat, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { rename } from "@quorvel/service-host/held-files";
import { unlessMissing } from "../../machine/index.ts";
import { isChartLibrary, ownStorageScript, SITE_INDEX, type SiteDelivery } from "../../shared/conversation/index.ts";
import { AsyncMutex, ended, MIB } from "../../shared/index.ts";
import type { Backend } from "../base/index.ts";
import {
  entriesBelow,
  extensionOf,
  makeFolder,
  newFileMode,
  oldestKeptRevision,
  pathFrom,
  revisionFolder,
  siteFolder,
} from "../files/index.ts";
import { findSite, saveSite } from "./sites.ts";

const MAX_FILES = 500;
const MAX_BYTES = 100 * MIB;

/**
 * Runs one release at a time, since members of a team may release the same site, and each revision needs its own
 * number.
 */
const releasing = new AsyncMutex();

interface Release {
  readonly id: string;
  readonly name: string;
  readonly threadId: string;
}

export function releaseSite(backend: Backend, release: Release): Promise<SiteDelivery> {
  return releasing.run(() => releaseNow(backend, release));
}

async function releaseNow(backend: Backend, { id, name, threadId }: Release): Promise<SiteDelivery> {
  const { settings } = backend;
  const source = siteFolder(settings, id);
  if (!(await unlessMissing(stat(join(source, SITE_INDEX))))?.isFile())
    throw new Error(`There is no ${SITE_INDEX} in ${source}`);
  await seeThatItIsSmall(source);

  const before = findSite(backend, id);
  const revision = (before?.revision ?? 0) + 1;
  const folder = revisionFolder(settings, id, revision);
  const draft = join(dirname(folder), `.${randomUUID()}`);
  await makeFolder(dirname(folder));
  try {
    // Links are left out, since they could refer to any of the person's files.
    await cp(source, draft, { recursive: true, filter: async (path) => !(await lstat(path)).isSymbolicLink() });
    for await (const { path, entry } of entriesBelow(draft)) {
      if (entry.isFile() && /^html?$/.test(extensionOf(path))) await makeIndependent(path, draft, id);
    }
    // This removes the remains of an interrupted release.
    await rm(folder, { recursive: true, force: true, maxRetries: 10 });
    await rename(draft, folder);
  } finally {
    await rm(draft, { recursive: true, force: true });
  }

  const now = Date.now();
  const known = findSite(backend, id);
  const { favorite = false, createdAt = now } = known ?? {};
  // A name that the person has chosen is kept until an agent changes it at their request.
  const shown = name === known?.releasedAs ? known.name : name;
  saveSite(backend, { id, name: shown, releasedAs: name, favorite, revision, createdAt, updatedAt: now, threadId });
  // A revision that a browser still holds open is deleted with the next release.
  await ended(dropOldRevisions(backend, id, revision));
  return { appId: id, revision, name: shown };
}

/** Deletes old revisions, from the latest to the first one that was deleted before. */
async function dropOldRevisions({ settings }: Backend, id: string, newest: number): Promise<void> {
  for (let revision = oldestKeptRevision(newest) - 1; revision > 0; revision--) {
    const folder = revisionFolder(settings, id, revision);
    if (!(await unlessMissing(stat(folder)))) return;
    await rm(folder, { recursive: true, force: true });
  }
}

async function seeThatItIsSmall(folder: string): Promise<void> {
  let files = 0;
  let bytes = 0;
  for await (const { path, entry } of entriesBelow(folder)) {
    if (!entry.isFile()) continue;
    files += 1;
    bytes += (await stat(path)).size;
    if (files > MAX_FILES || bytes > MAX_BYTES)
      throw new Error(`The page has more than ${MAX_FILES} files or ${MAX_BYTES / MIB} MiB`);
  }
}

/** Makes a page independent: it has its own storage, and its charts need no network. */
async function makeIndependent(path: string, root: string, id: string): Promise<void> {
  const html = withOwnStorage(await readFile(path, "utf8"), id);
  const library = join(root, "echarts.min.js");
  let hasCharts = false;
  const independent = html.replace(/<script\b[^>]*\bsrc\s*=\s*["']([^"']+)["'][^>]*>/gi, (tag, address: string) => {
    if (!/^(https?:)?\/\//i.test(address) || !isChartLibrary(address)) return tag;
    hasCharts = true;
    return `<script src="${pathFrom(dirname(path), library)}">`;
  });
  await writeFile(path, independent);
  if (!hasCharts) return;
  const { default: runtime } = await import("echarts/dist/echarts.min.js?raw");
  await writeFile(library, runtime, { mode: await newFileMode(library) });
}

/**
 * Inserts a script at the start of the head, or else right after the doctype, without which a browser would lay out the
 * page differently.
 */
function withOwnStorage(html: string, id: string): string {
  const [start = ""] = /^\s*(?:<!doctype[^>]*>)?(?:\s*<html[^>]*>)?(?:\s*<head[^>]*>)?/i.exec(html) ?? [];
  return `${start}<script>${ownStorageScript(id)}</script>${html.slice(start.length)}`;
}
