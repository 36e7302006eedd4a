import { resolve } from "node:path";

const MAX_DECKS_A_LAUNCH = 16;

/** The decks that launches have named, opened one after the other once there is something to open them with. */
export class DeckQueue {
  readonly #pending = new Set<string>();
  #open: ((path: string) => Promise<void>) | undefined;
  #draining: Promise<void> | undefined;

  get isIdle(): boolean {
    return this.#pending.size === 0;
  }

  /** A launch's arguments, of which the decks are taken. A path that is relative is so to that launch's folder. */
  add(args: readonly string[], workingFolder: string): Promise<void> {
    const decks = args.filter((arg) => !arg.startsWith("--") && /\.pptx$/i.test(arg)).slice(0, MAX_DECKS_A_LAUNCH);
    for (const deck of decks) this.#pending.add(resolve(workingFolder, deck));
    return this.#drain();
  }

  /** `open` must not fail. Answers when nothing is pending. */
  start(open: (path: string) => Promise<void>): Promise<void> {
    this.#open = open;
    return this.#drain();
  }

  async #drain(): Promise<void> {
    if (!this.#open || this.isIdle) return;
    this.#draining ??= this.#openAll(this.#open);
    await this.#draining;
  }

  async #openAll(open: (path: string) => Promise<void>): Promise<void> {
    // A set's iteration takes in what is added meanwhile.
    for (const path of this.#pending) {
      await open(path);
      this.#pending.delete(path);
    }
    this.#draining = undefined;
  }
}
