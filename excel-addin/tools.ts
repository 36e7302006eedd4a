/** Runs tools of Windows without a shell. Paths are only passed in the environment. */
import { execFile } from "node:child_process";

export type AppendLog = (message: string) => void;

export interface ToolRun {
  /** The output, even if the program has failed. */
  readonly output: string;
  readonly failure?: string;
}

interface RunOptions {
  readonly timeoutMs?: number;
  /** Variables that are added to the environment. */
  readonly env?: Readonly<Record<string, string>>;
}

const MAX_OUTPUT_BYTES = 16 * 1024 * 1024;

/** Runs a tool. This never throws. A tool that exceeds the time limit is killed. */
export function runTool(program: string, args: readonly string[], { timeoutMs = 0, env }: RunOptions = {}) {
  const options = {
    env: { ...process.env, ...env },
    timeout: timeoutMs,
    killSignal: "SIGKILL",
    maxBuffer: MAX_OUTPUT_BYTES,
    windowsHide: true,
  } as const;
  return new Promise<ToolRun>((resolve) => {
    execFile(program, args, options, (error, output, complaint) => {
      resolve({ output, ...(error && { failure: complaint.trim() || describe(error, timeoutMs) }) });
    });
  });
}

/** Describes an error. Its own message contains the whole script, so it is only used for unusual errors. */
function describe({ killed, code, message }: { killed?: boolean; code?: unknown; message: string }, timeoutMs: number) {
  if (killed) return `timed out after ${timeoutMs}ms`;
  return typeof code === "number" ? `exited with code ${code}` : message;
}

export function runPowerShell(program: string, options: RunOptions): Promise<ToolRun> {
  const args = ["-NoProfile", "-NonInteractive", "-WindowStyle", "Hidden", "-Command", program];
  return runTool("powershell.exe", args, options);
}
