import { beforeAll, expect, test } from "vitest";
import { loadPowerShellGrammar } from "../../main/services/testing/powershell.ts";
import {
  type FakeDisk,
  FakeExcel,
  type FakeExcelOptions,
  type FakeWorkbook,
} from "../testing/powershell/fake-excel.ts";
import { fakeWindows, type WindowsOptions } from "../testing/powershell/fake-windows.ts";
import { runPowerShell } from "../testing/powershell/run.ts";
import { buildCloseAllExcelScript } from "./close-script.ts";
import { COLLECT_SCRIPT } from "./collect-script.ts";
import { LAUNCH_SCRIPT } from "./launch-script.ts";
import { buildSaveAllWorkbooksScript } from "./save-script.ts";

let parse: Awaited<ReturnType<typeof loadPowerShellGrammar>>;

beforeAll(async () => {
  parse = await loadPowerShellGrammar();
});

type Instance = FakeExcelOptions & { readonly workbooks: readonly FakeWorkbook[] };

const decoded = (text: string) => Buffer.from(text, "base64").toString();

function run(program: string, instances: readonly Instance[], options?: WindowsOptions, files: readonly string[] = []) {
  const disk: FakeDisk = { files: new Map(files.map((path) => [path, 0])), events: [], now: 0 };
  const excels = instances.map(({ workbooks, ...how }, at) => new FakeExcel(at + 1, disk, workbooks, how));
  const { output, errors, exitCode } = runPowerShell(parse(program), fakeWindows(disk, excels, options));
  expect(errors).toEqual([]);
  // An instance that stays open must still ask before it is closed.
  expect(excels.filter(({ isRunning, DisplayAlerts }) => isRunning && !DisplayAlerts)).toEqual([]);
  return { lines: output.map(String), events: disk.events, exitCode };
}

function saveAll(...given: [readonly Instance[], WindowsOptions?, string[]?]) {
  const { lines, events } = run(buildSaveAllWorkbooksScript(), ...given);
  expect(lines).toHaveLength(2);
  const [, payload = "", outcome] = /^RESULT:(.*):END:(\w+)$/.exec(lines[1] ?? "") ?? [];
  return { summary: lines[0], paths: decoded(payload).split("|"), outcome, events };
}

function closeAll(...given: [readonly Instance[], WindowsOptions?]) {
  const { lines, events } = run(buildCloseAllExcelScript(), ...given);
  expect(events.filter((event) => event.includes("LOST"))).toEqual([]);
  return { summary: lines.join().replace("CLOSESUMMARY:", ""), events };
}

const D = "D:\\季度";
const changed = { name: "a.xlsx", folder: D };
const unchanged = { name: "b.xlsx", folder: D, saved: true };

test("without an Excel there is nothing to do", () => {
  expect(saveAll([])).toEqual({
    summary: "SUMMARY:instances=0;failures=0;attached=yes",
    paths: [""],
    outcome: "complete",
    events: [],
  });
  expect(closeAll([]).summary).toBe("closed=0;failures=0;unreachable=0;terminated=0;attached=no");
});

test("every workbook is saved where it can be found again, and listed", () => {
  const workbooks: FakeWorkbook[] = [
    changed,
    unchanged,
    { name: "Book1" },
    { name: "Macros", hasVBProject: true },
    { name: "Blank", saved: true },
    { name: "old.xls", folder: "gone", saved: true },
    { name: "locked.xlsx", folder: D, readOnly: true },
    { name: "shared.xlsx", folder: "https://example.com", saved: true },
    { name: "Lumaro Excel Experience-1.xlsx", folder: "T:\\Lumaro" },
    { name: "Lumaro Excel Experience-2.xlsx", folder: "T:\\Lumaro", cells: 3 },
  ];
  const { outcome, paths, events, summary } = saveAll([{ workbooks }, { workbooks: [] }], {}, [
    "T:\\Lumaro\\Book1.xlsx",
  ]);
  expect([outcome, summary]).toEqual(["complete", "SUMMARY:instances=1;failures=0;attached=yes"]);
  expect(events).toEqual([
    `saved ${D}\\a.xlsx`,
    "format 51: T:\\Lumaro\\Book1-01234567.xlsx",
    "format 52: T:\\Lumaro\\Macros.xlsm",
    "format 51: T:\\Lumaro\\old.xlsx",
    "format 51: T:\\Lumaro\\locked.xlsx",
    "saved T:\\Lumaro\\Lumaro Excel Experience-2.xlsx",
  ]);
  const files = events.map((event) => event.replace(/^(saved|format \d+:) /, ""));
  expect(paths.toSorted()).toEqual([...files, `${D}\\b.xlsx`, "https://example.com\\shared.xlsx"].toSorted());
  expect(closeAll([{ workbooks }, { workbooks: [] }])).toEqual({
    summary: "closed=1;failures=0;unreachable=1;terminated=0;attached=yes",
    events: [...events.map((event) => event.replace("-01234567", "")), "quit 1"],
  });
});

test.each<[string, Instance, WindowsOptions?]>([
  ["its workbook can't be saved", { workbooks: [{ ...changed, refuses: "loudly" }] }],
  ["a macro calls the save off", { workbooks: [unchanged, { ...changed, refuses: "silently" }] }],
  ["a new workbook can't be saved", { workbooks: [{ name: "Book1", refuses: "loudly" }] }],
  ["it waits for an answer", { workbooks: [changed], isBusy: true }],
  ["only one Excel can be reached", { workbooks: [{ ...changed, refuses: "loudly" }] }, { isLockedDown: true }],
])("an Excel stays open when %s", (_, instance, options) => {
  expect(saveAll([instance], options).outcome).toBe("partial");
  const { summary, events } = closeAll([instance], options);
  expect(summary).toContain("closed=0;failures=1;");
  expect(events).toEqual([]);
  // The other instances are closed nevertheless, as far as they can be reached.
  if (!options) expect(closeAll([instance, { workbooks: [unchanged] }]).events).toEqual(["quit 2"]);
});

test("after a quit only an Excel without workbooks is ended by force", () => {
  const instances: Instance[] = [
    { workbooks: [unchanged], afterQuit: "stays" },
    { workbooks: [changed], afterQuit: "lingers" },
  ];
  expect(closeAll(instances)).toEqual({
    summary: "closed=2;failures=1;unreachable=0;terminated=1;attached=yes",
    events: [`saved ${D}\\a.xlsx`, "quit 2", "killed 2"],
  });
  expect(closeAll(instances, { isLockedDown: true }).summary).toContain("closed=1;failures=1;");
});

test("what an Excel was started with is listed when it can't be asked", () => {
  const files = ["D:\\opened with 1.xlsx", "D:\\opened with 2.xlsx"];
  const instances = [{ workbooks: [unchanged] }, { workbooks: [changed], isBusy: true }];
  expect(saveAll(instances, {}, files)).toMatchObject({ outcome: "partial", paths: [`${D}\\b.xlsx`, files[1]] });
});

test("the workbooks of the person are collected, and not what Excel opens by itself", () => {
  const workbooks: FakeWorkbook[] = [
    { name: "tools.xlam", folder: D, isAddin: true },
    { name: "personal.XLSB", folder: "R:" },
    { name: "Lumaro.xlsx", folder: "R:\\Microsoft\\Excel\\XLSTART" },
    { name: "lumaro excel experience-x.xlsx", folder: D },
    { name: "Book1" },
    { ...changed, refuses: "loudly" },
    { name: "c.xlsx", folder: D },
  ];
  const { lines, events } = run(COLLECT_SCRIPT, [{ workbooks }]);
  expect(lines.map(decoded)).toEqual([`${D}\\a.xlsx`, `${D}\\c.xlsx`]);
  expect(events).toEqual([`saved ${D}\\c.xlsx`]);
  const nothing = run(COLLECT_SCRIPT, []).lines;
  expect(nothing.map((line) => line.replace(/:(.*)/, (_, text) => `: ${decoded(text)}`))).toEqual([
    "LUMARO_COLLECT_ERROR: Operation unavailable",
  ]);
});

test("each workbook is opened again, with three tries", () => {
  const tries: string[] = [];
  const newExcel = {
    Visible: false,
    Workbooks: {
      Open(path: string) {
        tries.push(path);
        if (path === "busy") throw new Error("忙");
        return { Activate() {} };
      },
    },
  };
  const env = { LUMARO_EXPERIENCE_WORKBOOK_PATH: "own", LUMARO_REOPEN_PATHS: "busy| |missing|https://a/b|a $(b).xlsx" };
  const launch = (files: string[]) => run(LAUNCH_SCRIPT, [], { env, newExcel }, files);
  const { lines, events, exitCode } = launch(["own", "busy", "a $(b).xlsx"]);
  expect(tries).toEqual(["own", "busy", "busy", "busy", "https://a/b", "a $(b).xlsx"]);
  expect([exitCode, newExcel.Visible, events]).toEqual([0, true, ["waited 1500", "waited 1500"]]);
  expect(lines.map((line) => line.split(":").map((field, at) => (at ? decoded(field) : field)))).toEqual([
    ["LUMARO_REOPEN_FAILED", "busy", "忙"],
    ["LUMARO_REOPEN_MISSING", "missing"],
  ]);
  expect(launch([])).toMatchObject({ exitCode: 1, events: ["error: Lumaro experience workbook was not found"] });
});
