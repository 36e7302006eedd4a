/** Replaces the system's tools for the duration of a test, by programs that come first in the search path. */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { delimiter, join } from "node:path";
import { onTestFinished, vi } from "vitest";

/** Creates the tools. Their folder is also the home folder of the test. */
export function recordingTools() {
  const home = mkdtempSync(join(tmpdir(), "desktop-tools-"));
  const bin = join(home, "bin");
  mkdirSync(bin);
  vi.stubEnv("PATH", bin + delimiter + process.env.PATH);
  vi.stubEnv("HOME", home);
  for (const name of ["XDG_CONFIG_HOME", "XDG_DATA_HOME"]) vi.stubEnv(name, home);
  onTestFinished(() => {
    vi.unstubAllEnvs();
    rmSync(home, { recursive: true, force: true, maxRetries: 10 });
  });
  return {
    home,
    bin,
    /** Adds a tool that records its arguments and then runs a shell script in the home folder. Returns its path. */
    install(name: string, script = ""): string {
      const note = `(IFS='|'; printf '%s\\n' "$*") >> '${name}.calls'`;
      writeFileSync(join(bin, name), `#!/bin/sh\ncd '${home}'\n${note}\n${script}\n`, { mode: 0o755 });
      return join(bin, name);
    },
    /** The arguments of all calls, separated by "|". */
    calls(name: string): string[] {
      const path = join(home, `${name}.calls`);
      return existsSync(path) ? readFileSync(path, "utf8").split("\n").slice(0, -1) : [];
    },
  };
}
