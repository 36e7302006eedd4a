/**
 * Checks files that may be on a server. An unavailable one only answers after a minute, and blocks one of Node's few
 * threads for files, which are also needed for saving. So there is only one check at a time for each place, and only a
 * few at once.
 */
import type { Stats } from "node:fs";
import { stat } from "node:fs/promises";
import { posix, win32 } from "node:path";
import { type Deferred, deferred, ignore } from "../base/waiting.ts";

interface FileCheck {
  readonly path: string;
  readonly place: string;
  readonly answer: Deferred<Stats | undefined>;
}

/** The maximum number of Node's four threads that can wait for drives. */
const MAX_PLACES = 3;
const PATIENCE_MS = 1500;

/** The drive or the server's folder of a path. All files there become unavailable together. */
export function placeOf(path: string, system: NodeJS.Platform): string {
  if (system === "win32") return win32.parse(path).root.toLowerCase();
  // These are the first folders, such as /Volumes/Server, /mnt/server or /home/name.
  return path.split(posix.sep).slice(0, 3).join(posix.sep);
}

export class FileChecks {
  readonly #answers = new Map<string, Deferred<Stats | undefined>>();
  #waiting: readonly FileCheck[] = [];
  readonly #busy = new Set<string>();
  /** The places that haven't answered for a while. */
  readonly #silent = new Set<string>();

  constructor(
    private readonly readStatus: (path: string) => Promise<Stats> = stat,
    private readonly system = process.platform,
    private readonly patienceMs = PATIENCE_MS,
  ) {}

  /** The file's data. Undefined if it is missing or doesn't answer soon. */
  status(path: string): Promise<Stats | undefined> {
    const known = this.#answers.get(path);
    if (known) return known.promise;
    const check = { path, place: placeOf(path, this.system), answer: deferred<Stats | undefined>() };
    this.#answers.set(path, check.answer);
    this.#waiting = [...this.#waiting, check];
    this.#proceed();
    return check.answer.promise;
  }

  #proceed(): void {
    for (const check of this.#waiting) {
      if (this.#busy.has(check.place) || this.#busy.size === MAX_PLACES) continue;
      this.#busy.add(check.place);
      this.#waiting = this.#waiting.filter((other) => other !== check);
      void this.#perform(check);
    }
    const isHopeless = ({ place }: FileCheck) => this.#silent.has(place) || this.#silent.size === MAX_PLACES;
    for (const check of this.#waiting.filter(isHopeless)) this.#settle(check, undefined);
    this.#waiting = this.#waiting.filter((check) => !isHopeless(check));
  }

  async #perform(check: FileCheck): Promise<void> {
    const { path, place } = check;
    let isOver = false;
    const giveUp = () => {
      if (isOver) return;
      this.#silent.add(place);
      this.#settle(check, undefined);
      this.#proceed();
    };
    // If this thread was busy, the answer may have arrived already, and is handled first.
    const timer = setTimeout(() => setImmediate(giveUp), this.patienceMs);
    const status = await this.readStatus(path).catch(ignore);
    isOver = true;
    clearTimeout(timer);
    this.#busy.delete(place);
    this.#silent.delete(place);
    this.#settle(check, status);
    this.#proceed();
  }

  #settle({ path, answer }: FileCheck, status: Stats | undefined): void {
    answer.resolve(status);
    if (this.#answers.get(path) === answer) this.#answers.delete(path);
  }
}

const checks = new FileChecks();

export function fileStatus(path: string): Promise<Stats | undefined> {
  return checks.status(path);
}

/** The drives of Windows that respond, such as `C:\`. Empty on other systems. */
export async function listDrives(system = process.platform, statusOf = fileStatus): Promise<string[]> {
  if (system !== "win32") return [];
  const drives = [..."ABCDEFGHIJKLMNOPQRSTUVWXYZ"].map((letter) => `${letter}:\\`);
  const found = await Promise.all(drives.map(statusOf));
  return drives.filter((_, at) => found[at]);
}
