import { once } from "node:events";
import { symlinkSync } from "node:fs";
import type { Frame, Page } from "playwright-core";
import { expect, test } from "vitest";
import type { JsonObject } from "../../ai-core/index.ts";
import { isWorkbookOpen } from "../../renderer/workbook/testing/opened.ts";
import { smallWorkbook } from "../../xlsx-runtime/testing/small-workbook.ts";
import { openFromWorkbook, type Program, startChat, startLauncher, until } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";

const BOOK = smallWorkbook([{ rows: '<row r="1"><c r="A1"><v>7</v></c></row>' }]);

const workbooksIn = ({ windows }: Program) =>
  windows.flatMap((window) =>
    window
      .mainFrame()
      .childFrames()
      .filter((page) => page.url().includes("/xlsx-native.html"))
      .map((page) => ({ window, page })),
  );

function workbookWindow(program: Program, name: string): Promise<{ window: Page; page: Frame }> {
  return until(`a window with ${name}`, async () => {
    for (const one of workbooksIn(program)) {
      // A window may be closed while it is being asked.
      if (await isWorkbookOpen(one.page, name).catch(() => false)) return one;
    }
    return undefined;
  });
}

test("a workbook that is open in a window isn't opened in a second one, also if it is chosen by a link", async () => {
  const home = testHome();
  const path = home.write("一月.xlsx", BOOK);
  // On Windows, a junction can be created without special permissions.
  symlinkSync(home.folder, home.path("链接"), "junction");
  const link = home.path("链接/一月.xlsx");
  home.write("二月.xlsx", BOOK);
  const { program } = await startLauncher(home, {
    args: [path],
    env: { QUORVEL_XLSX_SURFACE_MODE: "independent-window" },
  });
  await workbookWindow(program, "一月.xlsx");
  // The program has opened a new workbook at its start.
  await expect.poll(() => workbooksIn(program).length).toBe(2);
  await once(program.launchAgain([link, "二月.xlsx"]), "exit");
  const { window, page } = await workbookWindow(program, "二月.xlsx");
  expect(workbooksIn(program)).toHaveLength(3);
  await openFromWorkbook(page, window, link);
  await page.getByText("已取消打开").first().waitFor();
  expect(workbooksIn(program)).toHaveLength(3);
});

test("an agent can open a CSV file in a separate window", async () => {
  const chat = await startChat(testHome(), { QUORVEL_XLSX_SURFACE_MODE: "independent-window" });
  const call = (name: string, input: JsonObject) => ({ toolCalls: [{ name, input }] });
  await chat.ask(
    "看看流水",
    call("write_file", { path: "output/流水.csv", content: "房租,3000" }),
    call("open_xlsx", { workingPath: "output/流水.csv" }),
    call("read_cells", { addresses: ["B1"] }),
    { text: "看过了。" },
  );
  expect(chat.model.requests.at(-1)?.toolOutputs.at(-1)).toContain("B1: 3000");
});
