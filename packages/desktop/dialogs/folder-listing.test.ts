import { mkdirSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { recordingTools } from "../testing/recording-tools.ts";
import { isFileName, listFolder } from "./folder-listing.ts";

test.skipIf(process.platform === "win32")("files that the system hides are left out", async () => {
  const { home } = recordingTools();
  const folders = ["AppData", "$Recycle.Bin", "Library", "Templates", "桌面"];
  for (const name of folders) mkdirSync(join(home, name));
  for (const name of ["NTUSER.DAT", "desktop.ini", "~$预算.xlsx", "预算.xlsx", ".hidden"])
    writeFileSync(join(home, name), "");
  symlinkSync(join(home, "AppData"), join(home, "SendTo"));
  const shown = async (system: NodeJS.Platform) => (await listFolder(home, system)).entries.map(({ name }) => name);
  expect((await shown("win32")).sort()).toEqual(["Library", "Templates", "bin", "桌面", "预算.xlsx"]);
  expect(await shown("darwin")).not.toContain("Library");
  expect(await shown("linux")).toHaveLength(11);
});

test("a folder that can't be read says why", async () => {
  expect(await listFolder("/no/such/folder")).toEqual({ entries: [], refusal: "unreadable" });
  const { home } = recordingTools();
  const closed = join(home, "closed");
  mkdirSync(closed, { mode: 0 });
  // Administrators can read all folders.
  if (process.getuid?.()) expect(await listFolder(closed)).toEqual({ entries: [], refusal: "forbidden" });
});

test.each([
  ["第三季度：总结.pptx", true],
  ["第三季度:总结.pptx", false],
  ["预算?.xlsx", false],
  ["草稿.", false],
  ["con.txt", false],
  ["contract.txt", true],
])("%s is a valid name on Windows: %s", (name, isTaken) => {
  expect([isFileName(name, "win32"), isFileName(name, "darwin")]).toEqual([isTaken, true]);
});
