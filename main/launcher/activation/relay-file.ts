import { readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { AppPaths } from "@quorvel/desktop";
import { orElse, runUnobserved } from "../../../shared/index.ts";

/** The file with the address of the latest further launch. An empty file only requests that the window is shown. */
export class RelayFile {
  readonly #path: string;
  #lastRelayMtime = 0;

  /** The address may contain a login code. The temporary folder belongs to the user alone only on Windows. */
  constructor(system: NodeJS.Platform, paths: Pick<AppPaths, "temp" | "userData">) {
    this.#path = join(system === "win32" ? paths.temp : paths.userData, "quorvel-toast-activation.txt");
  }

  write(uri: string): void {
    writeFileSync(this.#path, uri, { mode: 0o600 });
  }

  clear(): void {
    runUnobserved(() => rmSync(this.#path));
  }

  /**
   * Reads what was written since the last call. An empty text only requests the window. A file that can't be deleted is
   * only read once.
   */
  take(): string | undefined {
    const mtime = orElse(() => statSync(this.#path, { throwIfNoEntry: false })?.mtimeMs, undefined);
    if (mtime === undefined || mtime === this.#lastRelayMtime) return undefined;
    this.#lastRelayMtime = mtime;
    const content = orElse(() => readFileSync(this.#path, "utf8").trim(), "");
    this.clear();
    return content;
  }
}
