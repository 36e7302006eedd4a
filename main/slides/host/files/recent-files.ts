import { join, resolve } from "node:path";
import type { DesktopApp } from "@quorvel/desktop";
import { readJson, writeDurableJson } from "../../../../pptx-runtime/persistence/index.ts";
import { AsyncMutex } from "../../../../shared/index.ts";
import { logHost } from "../state/log.ts";

const MAX_RECENT_FILES = 20;

export function recentFilesPath({ paths }: Pick<DesktopApp, "paths">): string {
  return join(paths.userData, "pptx-recent-files.json");
}

/** The decks opened last, newest first. They are also the only paths that a page may ask to open by name. */
export class RecentFiles {
  readonly #path: string;
  readonly #additions = new AsyncMutex();
  #paths: Promise<readonly string[]> | undefined;

  constructor(path: string) {
    this.#path = path;
  }

  async list(): Promise<string[]> {
    this.#paths ??= readJson(this.#path).then((stored) =>
      Array.isArray(stored) ? stored.filter((entry) => typeof entry === "string").slice(0, MAX_RECENT_FILES) : [],
    );
    return [...(await this.#paths)];
  }

  /** The list's own spelling of the path. */
  async find(path: string): Promise<string | undefined> {
    return (await this.list()).find((entry) => resolve(entry) === resolve(path));
  }

  /** Never fails, since whoever adds a deck has opened or saved it. */
  add(path: string): Promise<void> {
    return this.#additions.run(async () => {
      const paths = [...new Set([path, ...(await this.list())])].slice(0, MAX_RECENT_FILES);
      this.#paths = Promise.resolve(paths);
      await writeDurableJson(this.#path, paths).catch((error) => logHost(`recent files not written: ${error}`, "WARN"));
    });
  }
}
