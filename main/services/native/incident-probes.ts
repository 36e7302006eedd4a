/**
 * Collects facts about the machine by PowerShell. Affected machines often have strict policies, so each of these
 * queries may fail.
 */
import { existsSync } from "node:fs";
import { isRecord, orElse } from "../../../shared/index.ts";
import { runToEnd } from "./run-to-end.ts";

const POWERSHELL_TIMEOUT_MS = 8000;
const MAX_EVENT_MESSAGES = 25;
const MAX_EVENT_MESSAGE_LENGTH = 500;
export const EVENT_WINDOW_MINUTES = { past: 10, future: 2 };

type Row = Readonly<Record<string, unknown>>;
/** Runs a pipeline and returns its rows. */
export type Query = (pipeline: string) => Promise<Row[]>;

export interface ProcessEntry {
  readonly pid: number;
  readonly name: string;
  readonly path?: string;
}

export const unavailable = (reason: string) => ({ available: false, reason });
const textOf = (value: unknown) => (typeof value === "string" ? value : null);
/** PowerShell also treats typographic single quotes as quotes. */
const literal = (text: string) => `'${text.replace(/['\u2018-\u201b]/g, "$&$&")}'`;

export async function runPowerShell(pipeline: string, env?: NodeJS.ProcessEnv): Promise<Row[]> {
  // The output is in UTF-8: with the system's old encoding, Chinese text would make the JSON invalid.
  const preparation = "$ErrorActionPreference='SilentlyContinue'; [Console]::OutputEncoding=[Text.Encoding]::UTF8";
  const command = `${preparation}; ${pipeline} | ConvertTo-Json -Compress`;
  const args = ["-NoProfile", "-NonInteractive", "-ExecutionPolicy", "Bypass", "-Command", command];
  const ending = await runToEnd("powershell.exe", args, { env, timeoutMs: POWERSHELL_TIMEOUT_MS });
  if (ending === "timed-out") throw new Error(`powershell timed out after ${POWERSHELL_TIMEOUT_MS}ms`);
  return parsePowerShellJson(ending.stdout);
}

/** Parses the output. PowerShell writes a single row as an object instead of a list. */
function parsePowerShellJson(text: string): Row[] {
  const rows: unknown[] = [orElse(() => JSON.parse(text.trim()), [])].flat();
  return rows.filter(isRecord).filter((row) => Object.keys(row).length > 0);
}

export async function collectProcessList(query: Query) {
  const rows = await query(
    "Get-CimInstance -ClassName Win32_Process | Select-Object 'ProcessId','Name','ExecutablePath'",
  );
  if (rows.length === 0) throw new Error("process enumeration returned no parsable data");
  const entries = rows.flatMap(({ ProcessId: pid, Name: name, ExecutablePath }): ProcessEntry[] => {
    const path = textOf(ExecutablePath);
    return typeof pid === "number" && typeof name === "string" ? [{ pid, name, ...(path && { path }) }] : [];
  });
  return { takenAtUtc: new Date().toISOString(), entries };
}

export async function collectSecurityCenter2(query: Query) {
  const rows = await query(
    "Get-CimInstance -Namespace 'root/SecurityCenter2' -ClassName AntiVirusProduct | Select-Object 'displayName','pathToSignedProductExe'",
  );
  if (rows.length === 0) return unavailable("SecurityCenter2 unavailable");
  const products = rows.map((row) => ({
    displayName: textOf(row.displayName),
    productExe: textOf(row.pathToSignedProductExe),
  }));
  return { available: true, products };
}

export async function collectDefenderStatus(query: Query) {
  const [row] = await query("Get-MpComputerStatus | Select-Object 'AntivirusEnabled','RealTimeProtectionEnabled'");
  if (!row) return unavailable("Defender status unavailable (cmdlet absent or service off)");
  return {
    available: true,
    realTimeProtectionEnabled: row.RealTimeProtectionEnabled ?? null,
    antivirusEnabled: row.AntivirusEnabled ?? null,
  };
}

export async function collectFileSignature(query: Query, hostPath: string) {
  if (!existsSync(hostPath)) return { available: true, status: "FileMissing" };
  const fields = "@{n='Status';e={[string]$_.Status}}, 'StatusMessage', @{n='Signer';e={$_.SignerCertificate.Subject}}";
  const [row] = await query(`Get-AuthenticodeSignature -LiteralPath ${literal(hostPath)} | Select-Object @(${fields})`);
  if (!row) return unavailable("Get-AuthenticodeSignature unavailable");
  const { Status, StatusMessage, Signer } = row;
  return { available: true, status: textOf(Status), statusMessage: textOf(StatusMessage), signer: textOf(Signer) };
}

export async function collectEventLogWindow(query: Query, deathTime: Date) {
  const at = (minutes: number) => `[datetime]'${new Date(deathTime.getTime() + minutes * 60_000).toISOString()}'`;
  const window = `StartTime=${at(-EVENT_WINDOW_MINUTES.past)}; EndTime=${at(EVENT_WINDOW_MINUTES.future)}`;
  const errorsIn = async (log: string) => {
    const rows = await query(
      `Get-WinEvent -FilterHashtable @{LogName='${log}'; Level=1,2; ${window}} -MaxEvents ${MAX_EVENT_MESSAGES} | Select-Object 'TimeCreated','ProviderName','Id','Message'`,
    );
    return rows.map((row) => ({
      timeCreated: textOf(row.TimeCreated),
      provider: textOf(row.ProviderName),
      eventId: typeof row.Id === "number" ? row.Id : null,
      message: textOf(row.Message)?.slice(0, MAX_EVENT_MESSAGE_LENGTH) ?? null,
    }));
  };
  const [application, system] = await Promise.all([errorsIn("Application"), errorsIn("System")]);
  if (application.length + system.length === 0) return unavailable("event log query returned nothing");
  return { available: true, application, system };
}
