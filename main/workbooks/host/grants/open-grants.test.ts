import { renameSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { folderWith } from "../../../base/testing/folder-with.ts";
import { XlsxOpenGrantBroker } from "./open-grants.ts";

function rig() {
  const folder = folderWith({ "a.xlsx": "a", "B.XLSX": "b", "c.xlsm": "c", "inner/d.xlsx": "d" });
  const clock = { now: 1000 };
  return {
    folder,
    clock,
    path: (name: string) => join(folder, name),
    broker: new XlsxOpenGrantBroker(() => clock.now),
  };
}

test("a grant opens its file once, up to the last millisecond of its minute", async () => {
  const { broker, clock, path } = rig();
  const [first, late] = [await broker.issue(path("B.XLSX")), await broker.issue(path("a.xlsx"))];
  clock.now += 60_000;
  expect(await broker.consume(first)).toBe(path("B.XLSX"));
  await expect(broker.consume(first)).rejects.toThrow("XLSX_OPEN_GRANT_INVALID");
  clock.now++;
  await expect(broker.consume(late)).rejects.toThrow("XLSX_OPEN_GRANT_INVALID");
});

test("all kinds of workbooks that the person has chosen can be opened", async () => {
  const { broker, path } = rig();
  expect(await broker.consume(await broker.issue(path("c.xlsm"), [".xlsx", ".xlsm"]))).toBe(path("c.xlsm"));
});

test("a file that was replaced since then is not opened", async () => {
  const { broker, path } = rig();
  const grant = await broker.issue(path("a.xlsx"));
  writeFileSync(path("new"), "another");
  renameSync(path("new"), path("a.xlsx"));
  await expect(broker.consume(grant)).rejects.toThrow("XLSX_OPEN_TARGET_CHANGED");
});

test.each([
  ["a.xlsx", "XLSX_OPEN_PATH_INVALID"],
  ["/c.xlsm", "XLSX_OPEN_PATH_INVALID"],
  ["/inner/../a.xlsx", "XLSX_OPEN_PATH_INVALID"],
  ["/inner//d.xlsx", "XLSX_OPEN_PATH_INVALID"],
  ["/a\n.xlsx", "XLSX_OPEN_PATH_INVALID"],
  ["/link.xlsx", "XLSX_OPEN_NOT_REGULAR"],
])("no grant for %j", async (path, code) => {
  const { broker, folder } = rig();
  symlinkSync(join(folder, "inner"), join(folder, "link.xlsx"), "junction");
  await expect(broker.issue(path.startsWith("/") ? folder + path : path)).rejects.toThrow(code);
});

test("lapsed grants make room for others", async () => {
  const { broker, clock, path } = rig();
  await Promise.all(Array.from({ length: 1024 }, () => broker.issue(path("a.xlsx"))));
  await expect(broker.issue(path("a.xlsx"))).rejects.toThrow("XLSX_OPEN_GRANT_CAPACITY");
  clock.now += 60_001;
  await broker.issue(path("a.xlsx"));
});
