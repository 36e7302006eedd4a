/** Runs the operating system's own tools. No shell is used, and secrets are only passed on the standard input. */
import { spawn } from "node:child_process";

export type Command = readonly [program: string, ...args: string[]];

interface ToolOutcome {
  /** The exit code. Null if the tool is missing or was killed. */
  readonly exitCode: number | null;
  readonly output: string;
  readonly complaint: string;
}

/** Sets the output encoding. Otherwise the output is in the system's old code page, in which Chinese can't be decoded. */
const PREPARATION = `$ErrorActionPreference = 'Stop'
try { [Console]::OutputEncoding = New-Object Text.UTF8Encoding $false } catch { }
`;

export function powerShell(script: string): Command {
  const encoded = Buffer.from(PREPARATION + script, "utf16le").toString("base64");
  // Without this option, errors of an encoded command are written as XML.
  return ["powershell.exe", "-NoProfile", "-NonInteractive", "-OutputFormat", "Text", "-EncodedCommand", encoded];
}

/** A PowerShell expression that reads the text on the standard input, which is UTF-8 in base64. */
export const POWERSHELL_INPUT =
  "[Text.Encoding]::UTF8.GetString([Convert]::FromBase64String([Console]::In.ReadToEnd()))";

export function startTool([program, ...args]: Command) {
  const child = spawn(program, args, { windowsHide: true });
  let output = "";
  let complaint = "";
  child.stdout.on("data", (chunk) => {
    output += chunk;
  });
  child.stderr.on("data", (chunk) => {
    complaint += chunk;
  });
  const outcome = new Promise<ToolOutcome>((resolve) => {
    child.stdin.on("error", (error) => {
      complaint += error.message;
    });
    child.on("error", (error) => resolve({ exitCode: null, output, complaint: error.message }));
    child.on("close", (exitCode) => resolve({ exitCode, output: output.trim(), complaint: complaint.trim() }));
  });
  return { child, outcome };
}

export function runTool(command: Command, input = ""): Promise<ToolOutcome> {
  const { child, outcome } = startTool(command);
  child.stdin.end(input);
  return outcome;
}
