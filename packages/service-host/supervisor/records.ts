/** Writes a host's records about itself. */
import { randomUUID } from "node:crypto";
import { appendFileSync, mkdirSync, renameSync, statSync } from "node:fs";
import { join } from "node:path";
import { type JsonRecord, removeFile, replaceJsonFile } from "../contract/json-file.ts";
import { hostLogFolder, RUN_FILES, stateFolder } from "../contract/run-files.ts";
import { runtimeStatePath } from "../recorded-host.ts";
import type { Settings } from "../settings.ts";
import { HostFailure } from "./failure.ts";

const MAX_LIFECYCLE_BYTES = 256 * 1024;

export class Records {
  readonly instanceId = randomUUID();
  readonly errorLog: string;
  readonly #startedAt = new Date().toISOString();
  readonly #settings: Settings;

  constructor(settings: Settings) {
    this.#settings = settings;
    this.errorLog = this.#path(RUN_FILES.apiErrors);
  }

  /** Renames the previous host's error reports, so that they don't seem to belong to this one. */
  prepare(): void {
    try {
      for (const folder of [hostLogFolder(this.#settings), stateFolder(this.#settings)]) {
        mkdirSync(folder, { recursive: true });
      }
      removeFile(this.#path(RUN_FILES.startupFailure));
      setAsideAbove(this.errorLog, 0);
      setAsideAbove(this.#path(RUN_FILES.lifecycle), MAX_LIFECYCLE_BYTES);
    } catch (error) {
      throw HostFailure.from(error, "NATIVE_LOG_PREPARE_FAILED");
    }
  }

  /** Writes the state. The line that is printed afterwards notifies a launcher that waits for it. */
  publishState(state: string, details: JsonRecord): void {
    replaceJsonFile(runtimeStatePath(this.#settings), {
      State: state,
      InstanceId: this.instanceId,
      HostPid: process.pid,
      HostStartedAtUtc: this.#startedAt,
      ProjectRoot: this.#settings.root,
      ApiLogPath: this.errorLog,
      ...details,
    });
    console.log(`[service-host] ${state}`);
  }

  tell(event: string, details?: JsonRecord): void {
    const entry = { time: new Date().toISOString(), event, ...this.#identity(), ...details };
    bestEffort(() => appendFileSync(this.#path(RUN_FILES.lifecycle), `${JSON.stringify(entry)}\n`));
  }

  reportStartupFailure({ code, message }: HostFailure): void {
    const report = { ...this.#identity(), firstFailure: { code, message } };
    bestEffort(() => replaceJsonFile(this.#path(RUN_FILES.startupFailure), report));
    this.tell("startup_failed", { code });
  }

  #identity() {
    const { launchId, buildVersion } = this.#settings;
    return { instanceId: this.instanceId, launchId, buildVersion };
  }

  #path(name: string): string {
    return join(hostLogFolder(this.#settings), name);
  }
}

/** Runs a write and ignores errors, since a full disk must not prevent the services from stopping. */
export function bestEffort(write: () => void): void {
  try {
    write();
  } catch (error) {
    console.error(`[service-host] ${error}`);
  }
}

function setAsideAbove(path: string, bytes: number): void {
  const size = statSync(path, { throwIfNoEntry: false })?.size ?? 0;
  if (size > bytes) bestEffort(() => renameSync(path, `${path}.1`));
}
