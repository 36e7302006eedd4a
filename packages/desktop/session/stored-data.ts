/** Remembers where the pages of a session may have stored data, so that these can be deleted. */
import { ignore } from "../base/waiting.ts";
import type { Target } from "../browser/browser.ts";
import type { Channel } from "../browser/connection.ts";
import { defaultCookies, putCookiesBack } from "./cookies.ts";

export class StoredData {
  readonly #isPersistent: boolean;
  /** The storage keys by the top-level target in which they were used. */
  readonly #keys = new Map<Channel, Set<string>>();
  readonly #frames = new Map<Target, Channel>();
  readonly #lookups = new Set<Promise<unknown>>();

  constructor(isPersistent: boolean) {
    this.#isPersistent = isPersistent;
  }

  /**
   * Notes all documents of a frame. This is done with a delay, since the browser may still return the previous one at
   * first.
   */
  follow(top: Channel, frame: Target): void {
    for (const name of ["Page.frameStoppedLoading", "Page.frameStartedNavigating"] as const) {
      frame.channel.on(name, ({ frameId }) => frameId === frame.id && this.#note(top, frame));
    }
    this.#frames.set(frame, top);
    frame.channel.on("closed", () => this.#frames.delete(frame));
  }

  /** Notes the current documents, since those of a page that is about to close may be missing. */
  noteAll(): void {
    for (const [frame, top] of this.#frames) this.#note(top, frame);
  }

  async clear(): Promise<void> {
    this.noteAll();
    await Promise.all(this.#lookups);
    for (const [top, keys] of this.#keys) {
      await this.#erase(top, keys).catch((error) => {
        // The data of an in-memory session are deleted together with their window.
        if (!top.isClosed) throw error;
      });
    }
  }

  #note(top: Channel, frame: Target): void {
    const lookup = top
      .send("Storage.getStorageKeyForFrame", { frameId: frame.id })
      .then(({ storageKey }) => this.#add(top, storageKey), ignore)
      .finally(() => this.#lookups.delete(lookup));
    this.#lookups.add(lookup);
  }

  #add(top: Channel, storageKey: string): void {
    if (top.isClosed) return;
    if (!this.#keys.has(top)) top.on("closed", () => this.#keys.delete(top));
    this.#keys.set(top, (this.#keys.get(top) ?? new Set<string>()).add(storageKey));
  }

  async #erase(top: Channel, keys: Iterable<string>): Promise<void> {
    // The browser also deletes a host's cookies in the default session.
    const cookies = this.#isPersistent ? [] : await defaultCookies(top);
    for (const storageKey of keys)
      await top.send("Storage.clearDataForStorageKey", { storageKey, storageTypes: "all" });
    const left = new Set((await defaultCookies(top)).map(({ domain }) => domain));
    await putCookiesBack(
      top,
      cookies.filter(({ domain }) => !left.has(domain)),
    );
  }
}
