/**
 * Determines whether Excel is installed and running. On other systems than Windows, the first is assumed, and the
 * second isn't.
 */
import { existsSync } from "node:fs";
import { win32 } from "node:path";
import { runTool } from "./tools.ts";

const APP_PATHS_KEYS = [
  "HKLM\\SOFTWARE\\Microsoft\\Windows\\CurrentVersion\\App Paths\\excel.exe",
  "HKLM\\SOFTWARE\\WOW6432Node\\Microsoft\\Windows\\CurrentVersion\\App Paths\\excel.exe",
  "HKCU\\SOFTWARE\\Microsoft\\Windows\\CurrentVersion\\App Paths\\excel.exe",
];
const REGISTRY_VIEWS = ["/reg:64", "/reg:32"];
const USUAL_FOLDERS = ["Microsoft Office\\root\\Office16", "Microsoft Office\\Office16"];

export async function isExcelRunning(): Promise<boolean> {
  const { output } = await runTool("tasklist.exe", ["/FI", "IMAGENAME eq EXCEL.EXE", "/NH"]);
  return output.toUpperCase().includes("EXCEL.EXE");
}

export async function resolveExcelPath(): Promise<string | undefined> {
  for (const key of APP_PATHS_KEYS) {
    for (const view of REGISTRY_VIEWS) {
      const { output } = await runTool("reg.exe", ["query", key, "/ve", view]);
      const value = /REG_SZ[ \t]+(.*)/.exec(output)?.[1] ?? "";
      const path = value.trim().replace(/^"|"$/g, "");
      if (path && existsSync(path)) return path;
    }
  }
  const programs = [process.env.ProgramFiles, process.env["ProgramFiles(x86)"]].filter((folder) => folder);
  return programs
    .flatMap((folder) => USUAL_FOLDERS.map((usual) => win32.join(`${folder}`, usual, "EXCEL.EXE")))
    .find((path) => existsSync(path));
}
