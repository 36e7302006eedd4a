import { resolve } from "node:path";

export const MAX_DECKS_A_LAUNCH = 16;

/** The decks among a launch's arguments. A path that is relative is so to that launch's folder. */
export function decksAmong(args: readonly string[], workingFolder: string): string[] {
  const decks = args.filter((arg) => /\.pptx$/i.test(arg) && !/^(--|[a-z]{2,}:\/\/)/.test(arg));
  return decks.slice(0, MAX_DECKS_A_LAUNCH).map((deck) => resolve(workingFolder, deck));
}

interface Opener {
  /** Must not fail. */
  readonly open: (path: string) => Promise<void>;
  /** Asked before each deck. After a no, the decks wait for the next drain. */
  readonly isReady: () => boolean | Promise<boolean>;
}

/** The decks that launches have named, opened one after the other once there is something to open them with. */
export class DeckQueue {
  readonly #pending = new Set<string>();
  #opener: Opener | undefined;
  #draining: Promise<void> | undefined;

  get isIdle(): boolean {
    return this.#pending.size === 0;
  }

  /** A launch's arguments, of which the decks are taken. */
  add(args: readonly string[], workingFolder: string): Promise<void> {
    for (const deck of decksAmong(args, workingFolder)) this.#pending.add(deck);
    return this.drain();
  }

  start(open: Opener["open"], isReady: Opener["isReady"] = () => true): Promise<void> {
    this.#opener = { open, isReady };
    return this.drain();
  }

  /** Answers when nothing is pending, or the rest has to wait. */
  async drain(): Promise<void> {
    if (!this.#opener || this.isIdle) return;
    this.#draining ??= this.#openAll(this.#opener);
    await this.#draining;
  }

  async #openAll({ open, isReady }: Opener): Promise<void> {
    // A set's iteration takes in what is added meanwhile.
    for (const path of this.#pending) {
      if (!(await isReady())) break;
      await open(path);
      this.#pending.delete(path);
    }
    this.#draining = undefined;
  }
}
