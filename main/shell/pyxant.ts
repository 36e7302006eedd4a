/** Finding and starting the Pyxant IDE. */
import { existsSync } from "node:fs";
import { posix, win32 } from "node:path";
import { errorMessage } from "../../shared/index.ts";
import { appendLog, homeFolder, type LogLevel, readSetting } from "../base/index.ts";
import type { ShellHost } from "./host.ts";

const PYXANT_PROTOCOL = "pyxant://";

export function getCandidatePaths(system: NodeJS.Platform, home: string, env: NodeJS.ProcessEnv): string[] {
  if (system === "win32") {
    const local = env.LOCALAPPDATA ?? win32.join(home, "AppData", "Local");
    const programs = [env.ProgramFiles ?? "C:\\Program Files", env["ProgramFiles(x86)"] ?? "C:\\Program Files (x86)"];
    const parents = [`${local}\\Programs`, `${local}\\norvane`, ...programs.map((at) => `${at}\\Norvane`), ...programs];
    return parents.map((parent) => win32.join(parent, "Pyxant", "Pyxant.exe"));
  }
  if (system === "darwin") {
    const bundles = ["/Applications/Pyxant.app", "/Applications/Norvane/Pyxant.app"];
    return bundles.flatMap((bundle) => [bundle, posix.join(home, bundle)]);
  }
  return [
    "/usr/bin/pyxant",
    "/usr/local/bin/pyxant",
    posix.join(home, ".local/bin/pyxant"),
    "/opt/Pyxant/bin/pyxant",
    posix.join(home, ".local/share/Pyxant/bin/pyxant"),
  ];
}

export class Pyxant {
  readonly #host: ShellHost;
  #isInstalled: boolean | undefined;

  constructor(host: ShellHost) {
    this.#host = host;
  }

  /** Whether the IDE is installed. This is only checked once in a run. */
  isPyxantInstalled(): boolean {
    if (this.#isInstalled === undefined) {
      const candidates = getCandidatePaths(this.#host.installation.system, homeFolder(), process.env);
      const found = candidates.find((path) => existsSync(path));
      log(found ? `detected install at ${found}` : "no install detected at known paths");
      this.#isInstalled = found !== undefined;
    }
    return this.#isInstalled;
  }

  get downloadPage(): string | undefined {
    return readSetting(this.#host.installation, "PYXANT_DOWNLOAD_URL");
  }

  /** Starts the IDE, or opens its download page if it is missing. Failures are only logged. */
  async launchPyxant(installed = this.isPyxantInstalled()): Promise<void> {
    log(installed ? "launching via protocol" : "not installed, opening download page");
    try {
      const address = installed ? PYXANT_PROTOCOL : this.downloadPage;
      if (!address) throw new Error("PYXANT_DOWNLOAD_URL is not set");
      const opened = await this.#host.app.system.openExternal(address);
      if (!opened.ok) throw new Error(opened.message);
    } catch (error) {
      log(`launch failed: ${errorMessage(error)}`, "ERROR");
    }
  }
}

function log(text: string, level: LogLevel = "INFO"): void {
  appendLog(`[pyxant] ${text}`, level, "pyxant");
}
