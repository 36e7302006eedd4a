/** PowerShell itself isn't run. Its scripts are only parsed, and their callers run a program that records them. */
import { readdirSync, readFileSync } from "node:fs";
import { basename, join } from "node:path";
import { beforeAll, describe, expect, onTestFinished, test, vi } from "vitest";
import { READ_RUN_VALUE } from "../../../packages/desktop/launching/login-item.ts";
import { WRITE_SHORTCUT } from "../../../packages/desktop/launching/shortcut.ts";
import { powerShell } from "../../../packages/desktop/system/system-tool.ts";
import { NOTIFY_ICON_SCRIPT } from "../../../packages/desktop/tray/notify-icon.ts";
import { RAISE_SCRIPT } from "../../../packages/desktop/window/foreground.ts";
import { commandLineOf } from "../../../packages/service-host/contract/processes.ts";
import { ROOT } from "../../../scripts/source-files.ts";
import { waitForChildExit } from "../host/handle.ts";
import {
  captureIncidentSnapshot,
  resolveServiceUrls,
  startManagedServices,
  stopManagedServices,
  stopManagedServicesDetached,
} from "../index.ts";
import { loadPowerShellGrammar } from "../testing/powershell.ts";
import { eventually, type ScratchSite, scratchSite } from "../testing/scratch-site.ts";

const DEATH = {
  phase: "startup",
  exitCode: 0,
  uptimeSec: 3,
  deathKind: "external-termination",
  notBeforeMs: 0,
} as const;

let parse: Awaited<ReturnType<typeof loadPowerShellGrammar>>;

beforeAll(async () => {
  parse = await loadPowerShellGrammar();
});

const isWellFormed = (text: string) => !parse(text).hasError;

/** Replaces PowerShell by a program that prints the answer whose key is in its arguments. */
function recordPowerShell(site: ScratchSite, answers: Record<string, unknown> = {}): () => string[][] {
  const calls = site.write("calls", "");
  // This is a shell script, since that starts within the queries' time limit even on a busy machine.
  const cases = Object.keys(answers).map((key, index) => {
    return `*${key}*) cat "${site.write(`answer-${index}`, JSON.stringify(answers[key]))}";;`;
  });
  const record = `(IFS='\t'; printf '%s\\n' "$*" >> "${calls}")`;
  site.write("bin/powershell.exe", `#!/bin/sh\n${record}\ncase "$*" in ${cases.join(" ")} esac\n`, 0o755);
  return () =>
    readFileSync(calls, "utf8")
      .trim()
      .split("\n")
      .map((line) => line.split("\t"));
}

test.each(["start-windows.ps1", "stop-windows.ps1"])("%s is well formed", (name) => {
  const script = readFileSync(join(ROOT, "scripts", name), "utf8");
  expect([isWellFormed(script), isWellFormed(`${script}}`)]).toEqual([true, false]);
});

const SCRIPTS = { NOTIFY_ICON_SCRIPT, RAISE_SCRIPT, READ_RUN_VALUE, WRITE_SHORTCUT };

test.each(Object.entries(SCRIPTS))("the platform's %s is well formed", (_, script) => {
  const whole = Buffer.from(powerShell(script).at(-1) ?? "", "base64").toString("utf16le");
  expect([isWellFormed(whole), whole.endsWith(script)]).toEqual([true, true]);
});

test.runIf(process.platform === "linux").each(["linux", "darwin", "win32"] as const)(
  "on %s a process is known by its command line",
  (system) => {
    const site = scratchSite();
    const calls = recordPowerShell(site, { [`ProcessId=${process.pid}`]: process.argv[0] });
    vi.stubEnv("PATH", site.env.PATH);
    onTestFinished(() => void vi.unstubAllEnvs());
    expect(commandLineOf(system, process.pid)).toMatch(/node/);
    if (system === "win32") expect(isWellFormed(calls()[0]!.at(-1)!)).toBe(true);
  },
);

describe.skipIf(process.platform === "win32")("on Windows", () => {
  test("the scripts are run with their arguments", async () => {
    const installation = scratchSite({ system: "win32" });
    const calls = recordPowerShell(installation);
    installation.write("scripts/start-windows.ps1", "");
    const start = async () => {
      const handle = await startManagedServices({ installation, profile: "powershell" });
      await waitForChildExit(handle.child, 60_000);
      return handle;
    };
    await start();
    installation.write("build/backend/main.js", "");
    const handle = await start();
    expect(await stopManagedServices({ handle, timeoutMs: 60_000 })).toEqual({ status: "stopped" });
    expect(calls().map((args) => args.join(" ").replace("-NoProfile -ExecutionPolicy Bypass -File ", ""))).toEqual([
      "start-windows.ps1",
      "start-windows.ps1 -Quick",
      `stop-windows.ps1 -ServiceHostProcessId ${handle.child.pid}`,
    ]);
  });

  test("a start script that fails says why at once, and one that succeeds may leave the services running", async () => {
    const installation = scratchSite({ system: "win32" });
    installation.write("scripts/start-windows.ps1", "");
    const start = async (script: string) => {
      installation.write("bin/powershell.exe", `#!/bin/sh\n${script}\n`, 0o755);
      const handle = await startManagedServices({ installation, profile: "powershell" });
      await waitForChildExit(handle.child, 60_000);
      return handle;
    };
    await expect(resolveServiceUrls(await start("exit 1"))).rejects.toThrow(/exited before .*exit=1/);
    await expect(resolveServiceUrls(await start("exit 0"), { timeoutMs: 0 })).rejects.toThrow(
      "not available within 0ms",
    );
  });

  test("the services are stopped by a separate process without a console after the program has quit", async () => {
    const installation = scratchSite({ system: "win32" });
    installation.write("scripts/start-windows.ps1", "");
    recordPowerShell(installation);
    const note = 'require("node:fs").writeFileSync("stopped", process.argv.slice(2).join(" "))';
    installation.write("build/service-host/main.js", note);
    const handle = await startManagedServices({ installation, profile: "powershell" });
    stopManagedServicesDetached({ handle });
    const stopped = () => readFileSync(installation.path("stopped"), "utf8");
    await eventually(() => expect(stopped()).toBe(`--mode stop --project-root ${installation.root}`));
  });

  test("an incident is recorded with what the probes found, and five are kept", async () => {
    const site = scratchSite({ system: "win32", packaged: true });
    const installation = { ...site, root: site.path("O'Neil’s") };
    site.write("O'Neil’s/LumaroServiceHost.exe", "four");
    for (const day of [1, 2, 3, 4, 5, 6]) site.write(`data/run/windows/incident-2001010${day}.json`, "");
    const inside = `${installation.root.toUpperCase().replaceAll("/", "\\")}\\tools\\node.exe`;
    const calls = recordPowerShell(site, {
      Win32_Process: [
        { ProcessId: 7, Name: "node.exe", ExecutablePath: inside },
        { ProcessId: 8, Name: "neighbour.exe", ExecutablePath: `${installation.root}-2/neighbour.exe` },
        { ProcessId: "9", Name: "odd" },
      ],
      AntiVirusProduct: { displayName: "Guard" },
      AuthenticodeSignature: { Status: "Valid" },
      "=?System?": { Id: 41, Message: "x".repeat(700) },
    });

    const path = (await captureIncidentSnapshot({ installation, ...DEATH, attempt: 2 }))!;
    expect(JSON.parse(readFileSync(path, "utf8"))).toMatchObject({
      incident: { attempt: 2, deathKind: "external-termination", lifecycleEvents: [] },
      hostFile: { exists: true, sizeBytes: 4 },
      hostSignature: { available: true, status: "Valid", signer: null },
      antivirusProducts: { products: [{ displayName: "Guard", productExe: null }] },
      windowsDefender: { available: false },
      processes: { entries: [{ pid: 7 }, { pid: 8 }] },
      childProcessesRemaining: [{ pid: 7 }],
      eventLog: { application: [], system: [{ eventId: 41, provider: null, message: "x".repeat(500) }] },
    });
    expect(basename(path)).toMatch(/^incident-\d{8}-\d{6}-[0-9a-f]{4}\.json$/);
    expect(readdirSync(site.path("data/run/windows")).sort()[0]).toBe("incident-20010103.json");

    const commands = calls().map((args) => args.at(-1)!);
    expect(commands).toHaveLength(6);
    expect(commands.filter((command) => !isWellFormed(command))).toEqual([]);
    expect(commands.join()).toContain("O''Neil’’s/LumaroServiceHost.exe' |");
  });

  test("without PowerShell the incident is still written; without a folder, nothing fails", async () => {
    const installation = scratchSite({ system: "win32", packaged: true, env: { PATH: "/nowhere" } });
    const path = (await captureIncidentSnapshot({ installation, ...DEATH }))!;
    expect(JSON.parse(readFileSync(path, "utf8"))).toMatchObject({
      hostFile: { exists: false },
      hostSignature: { status: "FileMissing" },
      processes: { unavailableReason: expect.stringContaining("ENOENT") },
      eventLog: { available: false },
    });
    installation.env.LUMARO_USER_DATA_ROOT = installation.write("a-file", "");
    expect(await captureIncidentSnapshot({ installation, ...DEATH })).toBeNull();
  });
});
