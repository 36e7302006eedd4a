import { join, resolve } from "node:path";
import type { DesktopApp } from "@quorvel/desktop";
import { readJson } from "@quorvel/service-host/small-files";
import { writeDurableJson } from "../../machine/index.ts";
import { AsyncMutex, getOrCreate } from "../../shared/index.ts";
import { appendLog } from "../base/index.ts";

const MAX_RECENT_FILES = 20;

/** The documents of one kind that were opened last, newest first. Only these can be opened by a page. */
export class RecentFiles {
  readonly #path: string;
  readonly #additions = new AsyncMutex();
  /** The documents opened in this run, newest first. */
  #added: readonly string[] = [];
  #stored: readonly string[] | undefined;

  constructor(path: string) {
    this.#path = path;
  }

  async list(): Promise<string[]> {
    const stored = await this.#read().catch(() => []);
    return [...new Set([...this.#added, ...stored])].slice(0, MAX_RECENT_FILES);
  }

  /** The path as the list spells it, if it is there. */
  async find(path: string): Promise<string | undefined> {
    return (await this.list()).find((entry) => resolve(entry) === resolve(path));
  }

  /** Adds a document that was opened or saved. This never fails: the open or save itself has succeeded. */
  add(path: string): Promise<void> {
    // The list contains the file at once, even if writing it to disk takes long.
    this.#added = [...new Set([path, ...this.#added])].slice(0, MAX_RECENT_FILES);
    return this.#additions.run(async () => {
      try {
        // The stored list has to be read first, or it would be overwritten.
        await this.#read();
        await writeDurableJson(this.#path, await this.list());
      } catch (error) {
        appendLog(`recent files not written: ${error}`, "WARN", "editor-surface");
      }
    });
  }

  async #read(): Promise<readonly string[]> {
    if (this.#stored) return this.#stored;
    const stored = await readJson(this.#path);
    this.#stored = Array.isArray(stored) ? stored.filter((entry) => typeof entry === "string") : [];
    return this.#stored;
  }
}

const lists = new Map<string, RecentFiles>();

/** The list of one kind. All parts of the program share it, since its file may not have the latest documents yet. */
export function recentFilesOf({ paths }: Pick<DesktopApp, "paths">, kind: "pptx" | "xlsx"): RecentFiles {
  const path = join(paths.userData, `${kind}-recent-files.json`);
  return getOrCreate(lists, path, () => new RecentFiles(path));
}
