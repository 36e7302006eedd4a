/** Saves downloads to a private folder, and moves them from there to the place that the program chooses. */
import { copyFile, rm } from "node:fs/promises";
import { join } from "node:path";
import { type Deferred, deferred, ignore } from "../base/waiting.ts";
import type { Channel } from "./connection.ts";

export interface DownloadRequest {
  readonly url: string;
  /** The name that the page or its server has chosen. It is a suggestion for a save dialog and not a trusted path. */
  readonly suggestedName: string;
  /** Whether the file was saved to the chosen place. */
  readonly saved: Promise<boolean>;
}

type Placer = (frameId: string, download: DownloadRequest) => Promise<string | undefined>;

export async function routeDownloads(browser: Channel, folder: string, place: Placer): Promise<void> {
  const running = new Map<string, Deferred<boolean>>();

  browser.on("Browser.downloadProgress", ({ guid, state }) => {
    if (state === "inProgress") return;
    running.get(guid)?.resolve(state === "completed");
    running.delete(guid);
  });

  browser.on("Browser.downloadWillBegin", async ({ guid, frameId, url, suggestedFilename }) => {
    const arrived = deferred<boolean>();
    const saved = deferred<boolean>();
    const file = join(folder, guid);
    running.set(guid, arrived);
    const path = await place(frameId, { url, suggestedName: suggestedFilename, saved: saved.promise }).catch(ignore);
    if (path === undefined) browser.post("Browser.cancelDownload", { guid });
    const copied = (await arrived.promise) && path !== undefined && (await succeeds(copyFile(file, path)));
    await rm(file, { force: true }).catch(ignore);
    saved.resolve(copied);
  });

  await browser.send("Browser.setDownloadBehavior", {
    behavior: "allowAndName",
    downloadPath: folder,
    eventsEnabled: true,
  });
}

function succeeds(work: Promise<void>): Promise<boolean> {
  return work.then(
    () => true,
    () => false,
  );
}
