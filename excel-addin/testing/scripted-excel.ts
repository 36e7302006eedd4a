import { rmSync } from "node:fs";
import { onTestFinished, vi } from "vitest";
import { scratchSite } from "../../main/services/testing/scratch-site.ts";
import { type ProgramKind, type ToolAnswer, windowsWithExcel } from "./windows-tools.ts";

/** Makes this process find simulated tools of a Windows with Excel, until the end of the test. */
export function scriptedExcel(answers: Partial<Record<ProgramKind, readonly ToolAnswer[]>> = {}) {
  const site = scratchSite();
  const windows = windowsWithExcel(site.root);
  windows.answer(answers);
  vi.stubEnv("PATH", windows.searchPath);
  vi.stubEnv("TMPDIR", site.root);
  onTestFinished(() => void vi.unstubAllEnvs());
  const log: string[] = [];
  return {
    ...site,
    ...windows,
    log,
    appendLog: (line: string) => void log.push(line),
    start: () => site.write("running", ""),
    uninstall: () => rmSync(windows.excel),
  };
}
