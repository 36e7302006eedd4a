/** Simulates Windows with these instances of Excel for the PowerShell scripts. */
import type { FakeDisk, FakeExcel } from "./fake-excel.ts";
import type { Surroundings } from "./run.ts";
import type { Members } from "./values.ts";

class List {
  readonly #items: unknown[] = [];
  Add(item: unknown): void {
    this.#items.push(item);
  }
  [Symbol.iterator]() {
    return this.#items.values();
  }
}

class CaselessSet {
  readonly #known = new Set<string>();
  Add(text: string): boolean {
    const { size } = this.#known;
    return this.#known.add(text.toLowerCase()).size > size;
  }
}

export interface WindowsOptions {
  /** Security software prevents PowerShell from compiling code. */
  readonly isLockedDown?: boolean;
  readonly env?: Record<string, string>;
  /** Creates the objects for `New-Object -ComObject`. */
  readonly newExcel?: object;
}

export function fakeWindows(disk: FakeDisk, excels: readonly FakeExcel[], options: WindowsOptions = {}): Surroundings {
  const { isLockedDown, env = {}, newExcel } = options;
  const running = () => excels.filter(({ isRunning }) => isRunning);
  const excelOf = (id: number) => excels.find((excel) => excel.id === id);
  const windows: Members = {
    Frames: () => running().map(({ id }) => ({ Window: id, Process: id })),
    WorkbookPane: (frame: number) => (excelOf(frame)?.hasPane ? frame : 0),
    NativeObject: (pane: number) => (excelOf(pane)?.options.isBusy ? null : { Application: excelOf(pane) }),
  };
  const types: Surroundings["types"] = {
    string: {
      IsNullOrEmpty: (text: string | null) => !text,
      IsNullOrWhiteSpace: (text: string | null) => !text?.trim(),
    },
    IntPtr: { Zero: 0 },
    Guid: { NewGuid: () => ({ ToString: () => "0123456789abcdef" }) },
    StringComparer: {},
    GC: { Collect() {}, WaitForPendingFinalizers() {} },
    Console: { OutputEncoding: null, Error: { WriteLine: (text: string) => disk.events.push(`error: ${text}`) } },
    Convert: { ToBase64String: (bytes: Buffer) => bytes.toString("base64") },
    Environment: { GetEnvironmentVariable: (name: string) => env[name] ?? null },
    DateTime: {
      get UtcNow() {
        const at = disk.now;
        return { valueOf: () => at, AddSeconds: (seconds: number) => at + seconds * 1000 };
      },
    },
    "Text.Encoding": { UTF8: { GetBytes: (text: string) => Buffer.from(text) } },
    "IO.Path": { Combine: (...parts: string[]) => parts.join("\\") },
    "IO.Directory": { CreateDirectory: () => ({}) },
    "IO.File": {
      Exists: (path: string) => disk.files.has(path),
      GetLastWriteTimeUtc: (path: string) => disk.files.get(path),
    },
    "Runtime.InteropServices.Marshal": {
      ReleaseComObject: () => 0,
      GetActiveObject() {
        const [excel] = running();
        if (!excel) throw new Error("Operation unavailable");
        return excel;
      },
    },
    "Diagnostics.Process": {
      GetCurrentProcess: () => ({ SessionId: 1 }),
      GetProcessById: (id: number) => ({
        Id: id,
        Handle: 1,
        get HasExited() {
          return !excelOf(id)?.isRunning;
        },
        Kill: () => excelOf(id)?.kill(),
      }),
    },
  };
  return {
    types,
    env: { TEMP: "T:", APPDATA: "R:" },
    commands: {
      "Add-Type"() {
        if (isLockedDown) throw new Error("Only core types are supported in this language mode");
        types.LumaroExcelEnum = windows;
        types.LumaroExcelEnumClose = windows;
      },
      "New-Object"(named, [type]) {
        if (named.has("comobject")) return newExcel;
        return String(type).includes("HashSet") ? new CaselessSet() : new List();
      },
      "Get-CimInstance": () =>
        running().map(({ id }) => ({ ProcessId: id, CommandLine: `"C:\\EXCEL.EXE" "D:\\opened with ${id}.xlsx"` })),
      "Start-Sleep"(named) {
        const duration = Number(named.get("milliseconds") ?? 1000 * Number(named.get("seconds")));
        disk.now += duration;
        if (newExcel) disk.events.push(`waited ${duration}`);
      },
      "Test-Path": (named) => disk.files.has(String(named.get("literalpath"))),
      "Write-Output": (_, [text]) => text,
      "Write-Warning": () => undefined,
    },
  };
}
