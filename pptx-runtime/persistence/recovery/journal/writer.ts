import { open, stat } from "node:fs/promises";
import { PRIVATE_FILE_MODE, type StepHooks, truncateDurably, withOpenFile } from "../../../../machine/index.ts";
import { corruptStore, RecoveryStoreError } from "../../errors.ts";
import { frameRecoveryRecord, isRepairableTailDamage, type JournalInspection } from "./frames.ts";
import { isRecoveryRecordKind, type NewRecoveryRecord, RECORD_VERSIONS } from "./records.ts";

export type JournalStep = "journal-append" | "journal-fsync";

/** Appends records to a journal. Each is either written completely to disk or not at all. Calls must not overlap. */
export class JournalWriter {
  readonly #path: string;
  readonly #hooks: StepHooks<JournalStep>;
  #lastSequence: number;
  #tailIsTorn: boolean;
  /** The length to restore after a failed append. Undefined once that was done. */
  #rollbackLength: number | undefined;

  constructor(path: string, found: JournalInspection, hooks: StepHooks<JournalStep>) {
    this.#path = path;
    this.#hooks = hooks;
    this.#lastSequence = lastSequenceOf(found);
    this.#tailIsTorn = found.tailDamage !== undefined;
  }

  async append(record: NewRecoveryRecord): Promise<number> {
    if (this.#tailIsTorn) throw corruptStore("Recovery journal tail must be repaired before appending");
    const journalSequence = this.#lastSequence + 1;
    if ((record.journalSequence ?? journalSequence) !== journalSequence) {
      const message = `Expected JournalSequence ${journalSequence}, received ${record.journalSequence}`;
      throw new RecoveryStoreError("RECOVERY_SEQUENCE_INVALID", message);
    }
    if (!isRecoveryRecordKind(record.kind)) {
      throw new RecoveryStoreError("RECOVERY_READER_UNSUPPORTED", `Unsupported recovery record kind ${record.kind}`);
    }
    const frame = frameRecoveryRecord({ ...record, ...RECORD_VERSIONS, journalSequence });
    // If an earlier rollback failed, it is retried first. A record after the remaining bytes would be unreadable.
    await this.#rollBack();
    try {
      await this.#write(frame);
    } catch (cause) {
      await this.#rollBack();
      const message = `Recovery record ${journalSequence} could not be made durable`;
      throw new RecoveryStoreError("RECOVERY_WRITE_FAILED", message, { cause });
    }
    this.#lastSequence = journalSequence;
    return journalSequence;
  }

  async repairTail(found: JournalInspection): Promise<void> {
    if (!found.tailDamage) return;
    if (!isRepairableTailDamage(found.tailDamage)) {
      throw corruptStore(`Recovery journal ${found.tailDamage.kind} damage cannot be truncated safely`);
    }
    await truncateDurably(this.#path, found.validBytes);
    this.#lastSequence = lastSequenceOf(found);
    this.#tailIsTorn = false;
    this.#rollbackLength = undefined;
  }

  async #write(frame: Uint8Array): Promise<void> {
    const { size } = await stat(this.#path);
    await this.#hooks.before?.("journal-append");
    await withOpenFile(open(this.#path, "a", PRIVATE_FILE_MODE), async (file) => {
      this.#rollbackLength = size;
      await file.appendFile(frame);
      await this.#hooks.before?.("journal-fsync");
      await file.sync();
    });
    this.#rollbackLength = undefined;
  }

  async #rollBack(): Promise<void> {
    if (this.#rollbackLength === undefined) return;
    try {
      await truncateDurably(this.#path, this.#rollbackLength);
      this.#rollbackLength = undefined;
    } catch (cause) {
      const message = "The failed journal append could not be rolled back safely";
      throw new RecoveryStoreError("RECOVERY_STORE_UNAVAILABLE", message, { cause });
    }
  }
}

function lastSequenceOf({ records }: JournalInspection): number {
  return records.at(-1)?.journalSequence ?? 0;
}
