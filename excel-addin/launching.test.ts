import { readFileSync, rmSync, writeFileSync } from "node:fs";
import { beforeAll, describe, expect, test } from "vitest";
import { loadPowerShellGrammar } from "../main/services/testing/powershell.ts";
import { blankWorkbook } from "../xlsx-runtime/file/index.ts";
import { collectOpenWorkbooks, runExcelComAutomation } from "./com-automation.ts";
import { isExcelRunning, resolveExcelPath } from "./installed-excel.ts";
import { launchExcel, restartExcel } from "./launching.ts";
import { findOwnWebExtension } from "./task-pane.ts";
import { ADDIN } from "./testing/manifest.ts";
import { scriptedExcel } from "./testing/scripted-excel.ts";
import { answerOf } from "./testing/windows-tools.ts";
import { runTool } from "./tools.ts";
import { openWorkbookPackage } from "./workbook-package.ts";

const AWKWARD = "it's $(calc) `n “季度” 100% & ;.xlsx";
const ALREADY_RUNNING = { succeeded: false, status: "restart-required", errorCode: "EXCEL_ALREADY_RUNNING" };
const LAUNCH_FAILED = { succeeded: false, errorCode: "EXCEL_LAUNCH_FAILED" };
const RESTART_FAILED = { succeeded: false, errorCode: "EXCEL_RESTART_FAILED" };
const READY = { succeeded: true, status: "ready", completed: true };

let parse: Awaited<ReturnType<typeof loadPowerShellGrammar>>;

beforeAll(async () => {
  parse = await loadPowerShellGrammar();
});

const isWellFormed = (text: string) => !parse(text).hasError;

const hasOwnPane = (path: string) =>
  findOwnWebExtension(openWorkbookPackage(readFileSync(path)), ADDIN.id) !== undefined;

describe.skipIf(process.platform === "win32")("on a Windows with Excel", () => {
  test("Excel starts with a workbook that shows the task pane, unless it runs already", async () => {
    const { root, excel, calls, log, appendLog, uninstall } = scriptedExcel();
    expect([await resolveExcelPath(), await isExcelRunning()]).toEqual([excel, false]);
    expect(await launchExcel(root, appendLog)).toEqual(READY);
    const [{ args, program, workbook, reopen }] = calls() as [ReturnType<typeof calls>[0]];
    expect(args).toEqual(["-NoProfile", "-NonInteractive", "-WindowStyle", "Hidden", "-Command"]);
    expect([isWellFormed(program), reopen, hasOwnPane(workbook!)]).toEqual([true, "", true]);
    expect(log).toEqual([`[office-addin] Opening Excel experience workbook: ${workbook}`]);
    expect(await launchExcel(root, appendLog)).toEqual(ALREADY_RUNNING);
    uninstall();
    expect(calls()).toHaveLength(1);
  });

  test("a restart brings the open workbooks back, with the task pane in them", async () => {
    const excel = scriptedExcel();
    const own = excel.write(AWKWARD, "");
    const rescued = excel.write("Lumaro/Book1.xlsx", "");
    for (const path of [own, rescued]) writeFileSync(path, await blankWorkbook());
    const address = "https://example.com/a b.xlsx";
    excel.answer({
      collect: [answerOf.collect(own)],
      save: [answerOf.save("complete", "C:\\X\\XLSTART\\PERSONAL.xlsb", own.toUpperCase(), rescued, address)],
      close: [answerOf.close(0)],
    });
    expect(await restartExcel(excel.root, excel.appendLog)).toEqual(READY);
    const calls = excel.calls();
    expect(calls.map(({ kind }) => kind)).toEqual(["collect", "save", "close", "launch"]);
    expect(calls.filter(({ program }) => !isWellFormed(program) || program.includes(AWKWARD))).toEqual([]);
    expect(calls.at(-1)!.reopen).toBe([own, rescued, address].join("|"));
    expect([own, rescued].map(hasOwnPane)).toEqual([true, true]);
  });

  test.each([
    ["a workbook can't be saved", { save: [answerOf.save("partial", "C:\\a.xlsx")] }],
    ["the save breaks off", { save: [{ output: answerOf.save("complete"), exitCode: 1 }] }],
    ["the save says nothing", {}],
  ])("Excel is not closed when %s", async (_, answers) => {
    const { root, appendLog, calls } = scriptedExcel(answers);
    expect(await restartExcel(root, appendLog)).toEqual(RESTART_FAILED);
    expect(calls().map(({ kind }) => kind)).toEqual(["collect", "save"]);
  });

  test("Excel is not touched when it could not be opened again", async () => {
    const { root, appendLog, calls, path, uninstall } = scriptedExcel();
    rmSync(path("office-addins"), { recursive: true });
    expect(await restartExcel(root, appendLog)).toEqual(RESTART_FAILED);
    expect(await launchExcel(root, appendLog)).toEqual(LAUNCH_FAILED);
    uninstall();
    expect(await restartExcel(root, appendLog)).toEqual(LAUNCH_FAILED);
    expect(calls()).toEqual([]);
  });

  test("an Excel that stayed open keeps its workbooks, and the others are opened again", async () => {
    const { root, appendLog, calls } = scriptedExcel({
      save: [answerOf.save("complete", "C:\\a.xlsx", "C:\\b.xlsx"), answerOf.save("partial", "c:\\B.xlsx")],
      close: [answerOf.close(1)],
    });
    expect(await restartExcel(root, appendLog)).toEqual(RESTART_FAILED);
    expect(calls().at(-1)).toMatchObject({ kind: "launch", reopen: "C:\\a.xlsx" });
  });

  test("what goes wrong with single workbooks is logged", async () => {
    const { path, log, appendLog, calls } = scriptedExcel({
      collect: [
        `WARNING: Lumaro save failed: C:\\a.xlsx\r\n${answerOf.collect(AWKWARD)}`,
        answerOf.marker("LUMARO_COLLECT_ERROR", "没有运行"),
        { exitCode: 3 },
      ],
      launch: [
        answerOf.marker("LUMARO_REOPEN_MISSING", AWKWARD) +
          answerOf.marker("LUMARO_REOPEN_FAILED", AWKWARD, "busy: 忙"),
        { output: answerOf.marker("LUMARO_REOPEN_MISSING", "b"), complaint: " not found\r\n", exitCode: 1 },
      ],
    });
    const collect = () => collectOpenWorkbooks(appendLog);
    expect([await collect(), await collect(), await collect()]).toEqual([[AWKWARD], [], []]);
    const launch = () => runExcelComAutomation(AWKWARD, appendLog, [AWKWARD, "b"]);
    expect([await launch(), await launch()]).toEqual([true, false]);
    expect(calls().at(-1)).toMatchObject({ workbook: AWKWARD, reopen: `${AWKWARD}|b` });
    rmSync(path("bin/tasklist.exe"));
    expect(await launch()).toBe(false);
    expect(log).toEqual([
      "[office-addin] collectOpenWorkbooks COM error: 没有运行",
      "[office-addin] collectOpenWorkbooks failed: exited with code 3",
      `[office-addin] Reopen skipped, file missing: ${AWKWARD}`,
      `[office-addin] Reopen failed after retries: ${AWKWARD} (busy: 忙)`,
      "[office-addin] Reopen skipped, file missing: b",
      "[office-addin] Excel COM launch failed: not found",
      "[office-addin] Excel COM launch exited successfully, but EXCEL.EXE is not running",
    ]);
  });
});

test.skipIf(process.platform === "win32")(
  "a program that takes too long is ended, and what it said is kept",
  async () => {
    // On a slow computer, the first output takes a while.
    expect(await runTool("sh", ["-c", "echo said; exec sleep 60"], { timeoutMs: 4000 })).toEqual({
      output: "said\n",
      failure: "timed out after 4000ms",
    });
  },
);
