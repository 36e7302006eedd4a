import { extname, resolve } from "node:path";

export const MAX_DOCUMENTS_A_LAUNCH = 16;

/**
 * The files with these extensions among a launch's arguments. Relative paths are resolved against that launch's folder.
 */
export function documentsAmong(
  extensions: readonly string[],
  args: readonly string[],
  workingFolder: string,
): string[] {
  const documents = args.filter(
    (arg) => extensions.includes(extname(arg).toLowerCase()) && !/^(--|[a-z]{2,}:\/\/)/.test(arg),
  );
  return documents.map((path) => resolve(workingFolder, path));
}

/** The documents among a launch's arguments, up to the limit of one launch. */
export function decksAmong(args: readonly string[], workingFolder: string): string[] {
  return documentsAmong([".pptx"], args, workingFolder).slice(0, MAX_DOCUMENTS_A_LAUNCH);
}

interface Opener {
  /** Opens a document. Must not fail. */
  readonly open: (path: string) => Promise<void>;
  /** Tells whether the next document can be opened. Otherwise the documents wait for the next drain. */
  readonly isReady: () => boolean | Promise<boolean>;
}

/** The documents that launches have named, opened one after the other once there is something to open them with. */
export class DocumentQueue {
  readonly #pending = new Set<string>();
  #opener: Opener | undefined;
  #draining: Promise<void> | undefined;

  get isIdle(): boolean {
    return this.#pending.size === 0;
  }

  add(paths: readonly string[]): Promise<void> {
    for (const path of paths) this.#pending.add(path);
    return this.drain();
  }

  /** Drops the waiting documents when nothing will be able to open them. */
  clear(): void {
    this.#pending.clear();
  }

  start(open: Opener["open"], isReady: Opener["isReady"] = () => true): Promise<void> {
    this.#opener = { open, isReady };
    return this.drain();
  }

  /** Resolves when nothing is pending, or the rest has to wait. */
  async drain(): Promise<void> {
    if (!this.#opener || this.isIdle) return;
    this.#draining ??= this.#openAll(this.#opener);
    await this.#draining;
  }

  async #openAll({ open, isReady }: Opener): Promise<void> {
    // Iterating over a set includes the elements that are added meanwhile.
    for (const path of this.#pending) {
      if (!(await isReady())) break;
      await open(path);
      this.#pending.delete(path);
    }
    this.#draining = undefined;
  }
}
