/** Simulates the tools of a Windows with Excel. The input of PowerShell is recorded. */
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { delimiter, dirname, join } from "node:path";
import { MANIFEST } from "./manifest.ts";

const KINDS = {
  launch: "LUMARO_REOPEN_PATHS",
  collect: "LUMARO_COLLECT_ERROR",
  close: "CLOSESUMMARY",
  save: "SUMMARY",
};
export type ProgramKind = keyof typeof KINDS;
/** The output of the tool, or its error. */
export type ToolAnswer = string | { readonly output?: string; readonly complaint?: string; readonly exitCode: number };

interface PowerShellCall {
  readonly kind: ProgramKind;
  readonly args: readonly string[];
  readonly program: string;
  readonly workbook?: string;
  readonly reopen?: string;
}

const base64 = (text: string) => Buffer.from(text).toString("base64");

export const answerOf = {
  collect: (...paths: string[]) => paths.map((path) => `${base64(path)}\r\n`).join(""),
  save: (outcome: "complete" | "partial", ...paths: string[]) =>
    `SUMMARY:instances=1;failures=0;attached=yes\r\nRESULT:${base64(paths.join("|"))}:END:${outcome}\r\n`,
  close: (failures: number) => `CLOSESUMMARY:closed=1;failures=${failures};unreachable=0;terminated=0;attached=yes\r\n`,
  marker: (name: string, ...fields: string[]) => `${name}:${fields.map(base64).join(":")}\r\n`,
};

/** Opening a workbook starts Excel, and closing the workbooks ends it. */
const POWERSHELL = `
const fs = require("node:fs");
const args = process.argv.slice(2);
const program = args.pop();
const [kind] = Object.entries(${JSON.stringify(KINDS)}).find(([, text]) => program.includes(text));
const { LUMARO_EXPERIENCE_WORKBOOK_PATH: workbook, LUMARO_REOPEN_PATHS: reopen } = process.env;
fs.appendFileSync("calls", JSON.stringify({ kind, args, program, workbook, reopen }) + "\\n");
const answers = JSON.parse(fs.readFileSync("answers.json", "utf8"));
const answer = answers[kind]?.shift() ?? "";
fs.writeFileSync("answers.json", JSON.stringify(answers));
if (kind === "launch") fs.writeFileSync("running", "");
if (kind === "close") fs.rmSync("running", { force: true });
process.stdout.write(answer.output ?? (typeof answer === "string" ? answer : ""));
process.stderr.write(answer.complaint ?? "");
process.exitCode = answer.exitCode ?? 0;
`;

/** All files are in this folder, which is also the program's root. Excel isn't running. */
export function windowsWithExcel(folder: string) {
  const write = (name: string, content: string, mode?: number) => {
    const path = join(folder, name);
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, content, { mode });
    return path;
  };
  const tool = (name: string, ...lines: string[]) =>
    write(`bin/${name}.exe`, ["#!/bin/sh", `cd "${folder}"`, ...lines].join("\n"), 0o755);
  const excel = write("Office 16/EXCEL.EXE", "");
  write("office-addins/excel/Quorvel.xml", MANIFEST);
  write("answers.json", "{}");
  write("calls", "");
  tool("powershell", `exec "${process.execPath}" "${write("powershell.cjs", POWERSHELL)}" "$@"`);
  tool("tasklist", 'test -e running && echo "Excel.exe   7 Console"');
  // The registry: the path of Excel, which is outdated in the first view, and the add-ins for developers.
  tool(
    "reg",
    'case "$1 $*" in',
    `  add*) echo "$8" > registered;;`,
    "  delete*) rm registered;;",
    "  *Developer*) test -e registered;;",
    '  *reg:64) echo "    (Default)    REG_SZ    C:\\gone.exe";;',
    `  *) printf '\\r\\n    (Default)    REG_SZ    "%s"\\r\\n' "${excel}";;`,
    "esac",
  );
  tool(
    "certutil",
    'case "$2 $3" in',
    '  "-f -addstore") test -s "$5" && test ! -e refuses && touch trusted;;',
    '  "-store Root") test "$(expr "$4" : "[0-9A-F]*$")" = 40 && test -e trusted;;',
    '  "-delstore Root") rm trusted;;',
    "esac",
  );
  return {
    excel,
    searchPath: join(folder, "bin") + delimiter + process.env.PATH,
    /** Sets the next outputs of PowerShell. */
    answer: (answers: Partial<Record<ProgramKind, readonly ToolAnswer[]>>) =>
      write("answers.json", JSON.stringify(answers)),
    calls: (): PowerShellCall[] =>
      readFileSync(join(folder, "calls"), "utf8")
        .split("\n")
        .filter(Boolean)
        .map((line) => JSON.parse(line)),
  };
}
