import { constants, link, lstat, readFile, rename, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { retryWhileHeld } from "@quorvel/service-host/held-files";
import { errorCode } from "../../shared/index.ts";
import { DocumentOwnershipError } from "./errors.ts";
import { makePrivateFolder, PRIVATE_FILE_MODE, removeQuietly, setMode, unlessMissing } from "./file-system.ts";
import { formatLockRecord, type LockRecord, lockIsStale, parseLockRecord } from "./lock-record.ts";

const MAX_RECLAIM_ATTEMPTS = 3;
const NO_HARD_LINKS = new Set<string | undefined>(["EPERM", "ENOTSUP", "ENOSYS", "EISDIR"]);

/**
 * The files of one lease: the lock file, which alone decides who owns the document, and the owner file, which is for
 * people to read. A lock without a record counts as stale, so records only ever appear whole, by link or by rename.
 * The operations of one lock share their temporary files and must not overlap.
 */
export class DocumentLock {
  readonly #folder: string;
  readonly #lockPath: string;
  readonly #ownerPath: string;
  readonly #tempPath: string;
  readonly #staleAgeMs: number;
  #record: LockRecord;

  constructor(folder: string, record: LockRecord, staleAgeMs: number) {
    this.#folder = folder;
    this.#lockPath = join(folder, `${record.key}.lock`);
    this.#ownerPath = join(folder, `${record.key}.owner.json`);
    this.#tempPath = join(folder, `${record.key}.${record.token}.tmp`);
    this.#staleAgeMs = staleAgeMs;
    this.#record = record;
  }

  async take(): Promise<void> {
    await makePrivateFolder(this.#folder).catch(unavailable("The document lock directory is unusable"));
    await this.#occupy(this.#lockPath);
    try {
      await this.#replace(this.#ownerPath);
      await setMode(this.#ownerPath, PRIVATE_FILE_MODE);
    } catch (cause) {
      await removeQuietly(this.#lockPath);
      const message = "Ownership metadata could not be recorded safely";
      throw new DocumentOwnershipError("DOCUMENT_OWNERSHIP_UNAVAILABLE", message, { cause });
    }
  }

  /** If the lock was taken over while this process was suspended, it stays with its new owner. */
  async heartbeat(): Promise<void> {
    this.#record = { ...this.#record, heartbeatAt: new Date().toISOString() };
    const text = await readLock(this.#lockPath);
    const holder = parseLockRecord(text ?? "");
    if (text === undefined) await this.#create(this.#lockPath);
    else if (!holder || holder.token === this.#record.token) await this.#replace(this.#lockPath);
  }

  async remove(): Promise<void> {
    // The lock is removed last. After that, the next owner may write its own owner file.
    for (const path of [this.#ownerPath, this.#lockPath]) {
      const holder = parseLockRecord((await readLock(path)) ?? "");
      if (holder?.token === this.#record.token) await removeQuietly(path);
    }
  }

  async #occupy(path: string): Promise<void> {
    for (let attempt = 0; attempt < MAX_RECLAIM_ATTEMPTS; attempt++) {
      if (await this.#create(path).catch(unavailable("The document ownership lock could not be created"))) return;
      const text = await readLock(path);
      if (text === undefined) continue;
      if (!lockIsStale(parseLockRecord(text), this.#staleAgeMs)) {
        const message = "Another Quorvel process owns this document";
        throw new DocumentOwnershipError("DOCUMENT_OWNED_BY_OTHER_PROCESS", message);
      }
      await this.#removeStale(path, text);
    }
    const message = "The document ownership lock could not be reclaimed from a stale holder";
    throw new DocumentOwnershipError("DOCUMENT_OWNERSHIP_UNAVAILABLE", message);
  }

  /**
   * Two processes may find the same stale lock, and the slower one must not remove the new lock of the other. So
   * removing a lock requires another lock, which can be taken over in the same way if its owner dies.
   */
  async #removeStale(path: string, staleText: string): Promise<void> {
    const claimPath = `${path}.claim`;
    await this.#occupy(claimPath);
    if ((await readLock(path)) === staleText) await removeQuietly(path);
    await removeQuietly(claimPath);
  }

  /** Returns false if the file exists. This also works if the disk is too full for the temporary file. */
  #create(path: string): Promise<boolean> {
    // On Windows, the name of a deleted file can't be used until all readers have closed it.
    return retryWhileHeld(async () => {
      if (await unlessMissing(lstat(path))) return false;
      try {
        // Another name is used, since Windows can't remove this one while somebody reads the lock.
        const tempPath = `${this.#tempPath}.tmp`;
        await this.#throughTempFile(tempPath, () =>
          link(tempPath, path).catch((error) => {
            if (!NO_HARD_LINKS.has(errorCode(error))) throw error;
            return this.#write(path, "wx");
          }),
        );
        return true;
      } catch (error) {
        if (errorCode(error) === "EEXIST") return false;
        throw error;
      }
    });
  }

  #replace(path: string): Promise<void> {
    return retryWhileHeld(() => this.#throughTempFile(this.#tempPath, () => rename(this.#tempPath, path)));
  }

  async #throughTempFile(tempPath: string, publish: () => Promise<void>): Promise<void> {
    try {
      await this.#write(tempPath, "w");
      await publish();
    } finally {
      await removeQuietly(tempPath);
    }
  }

  #write(path: string, flag: "w" | "wx"): Promise<void> {
    return writeFile(path, formatLockRecord(this.#record), { flag, mode: PRIVATE_FILE_MODE });
  }
}

/** Undefined if the file is missing. An unreadable file and a link count as empty, since a link may have no target. */
function readLock(path: string): Promise<string | undefined> {
  const flag = constants.O_RDONLY | constants.O_NOFOLLOW;
  return unlessMissing(retryWhileHeld(() => readFile(path, { encoding: "utf8", flag }))).catch(() => "");
}

function unavailable(what: string): (cause: unknown) => never {
  return (cause) => {
    const message = `${what}: ${errorCode(cause) ?? "unknown"}`;
    throw new DocumentOwnershipError("DOCUMENT_OWNERSHIP_UNAVAILABLE", message, { cause });
  };
}
