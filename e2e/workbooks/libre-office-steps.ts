/** Does the same steps as a person with a long list in LibreOffice, by a macro in a separate profile. */
import { execFileSync } from "node:child_process";
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { escapeXmlText } from "../../ooxml/index.ts";

interface LongList {
  readonly path: string;
  /** The list's range, including its heading. */
  readonly area: string;
  readonly copied: string;
  readonly pasteAt: string;
}

export type Step = "open" | "paste" | "filter" | "sort" | "save";

const macro = ({ path, area, copied, pasteAt }: LongList, folder: string) => `
Dim since As Double
Sub Note(done As String)
  Open "${join(folder, "times.txt")}" For Append As #1
  Print #1, done & " " & (GetSystemTicks() - since)
  Close #1
  since = GetSystemTicks()
End Sub

Sub Main
  Dim hidden(0) As New com.sun.star.beans.PropertyValue
  hidden(0).Name = "Hidden" : hidden(0).Value = True
  since = GetSystemTicks()
  book = StarDesktop.loadComponentFromURL("${pathToFileURL(path)}", "_blank", 0, hidden())
  Note "open"
  sheet = book.Sheets.getByIndex(0)
  list = sheet.getCellRangeByName("${area}")
  sheet.copyRange(sheet.getCellRangeByName("${pasteAt}").CellAddress, sheet.getCellRangeByName("${copied}").RangeAddress)
  Note "paste"
  book.DatabaseRanges.addNewByName("List", list.RangeAddress)
  book.DatabaseRanges.getByName("List").AutoFilter = True
  Note "filter"
  Dim fields(0) As New com.sun.star.table.TableSortField
  fields(0).Field = 0 : fields(0).IsAscending = True
  Dim order(1) As New com.sun.star.beans.PropertyValue
  order(0).Name = "SortFields" : order(0).Value = fields()
  order(1).Name = "ContainsHeader" : order(1).Value = True
  list.sort(order())
  Note "sort"
  Dim target(0) As New com.sun.star.beans.PropertyValue
  target(0).Name = "FilterName" : target(0).Value = "Calc MS Excel 2007 XML"
  book.storeToURL("${pathToFileURL(join(folder, "saved.xlsx"))}", target())
  Note "save"
  book.close(True)
  StarDesktop.terminate()
End Sub`;

/** Returns how long each step took, in milliseconds. Files are written to the folder. */
export function stepsInLibreOffice(list: LongList, folder: string): Record<Step, number> {
  const profile = join(folder, "libreoffice");
  const start = (...args: string[]) =>
    execFileSync("soffice", [`-env:UserInstallation=${pathToFileURL(profile)}`, "--headless", "--norestore", ...args], {
      stdio: "ignore",
      timeout: 600_000,
    });
  // The first start creates the profile, with an empty module for macros.
  start("--terminate_after_init");
  writeFileSync(
    join(profile, "user", "basic", "Standard", "Module1.xba"),
    `<?xml version="1.0" encoding="UTF-8"?>
<script:module xmlns:script="http://openoffice.org/2000/script" script:name="Module1" script:language="StarBasic">${escapeXmlText(macro(list, folder))}</script:module>`,
  );
  start("macro:///Standard.Module1.Main");
  const lines = readFileSync(join(folder, "times.txt"), "utf8").trim().split("\n");
  const times = lines.map((line) => line.split(" ")).map(([step, taken]) => [step, Number(taken)]);
  return Object.fromEntries(times) as Record<Step, number>;
}
