/** Tests in which one workbook replaces another in the same page. */
import { expect, test } from "vitest";
import { openWorkbookPage } from "../../renderer/workbook/testing/page.ts";
import { deferred } from "../../shared/index.ts";
import { openWorkbookBytes } from "../../xlsx-runtime/file/index.ts";
import { smallWorkbook } from "../../xlsx-runtime/testing/small-workbook.ts";

const book = (value: number) => smallWorkbook([{ rows: `<row r="1"><c r="A1"><v>${value}</v></c></row>` }]);

async function firstCell(bytes: Uint8Array | undefined): Promise<unknown> {
  const opened = await openWorkbookBytes(bytes ?? new Uint8Array(), "a.xlsx");
  const range = { startRow: 0, endRow: 0, startColumn: 0, endColumn: 0 };
  return opened.readRange({ sheetId: "sheet-1", range }).cells[0]?.value;
}

test("text in the cell editor is saved before another workbook opens, which then has the keyboard focus", async () => {
  const saved = deferred<boolean>();
  const told = deferred();
  let isShown = false;
  let unsaved = 0;
  const { page, host, untilOpen, problems, emit, close } = await openWorkbookPage({
    bytes: book(7),
    name: "一月.xlsx",
    answers: (host) => ({
      notifyPendingEdits: (count: number) => {
        unsaved = count;
      },
      reportChangesTold: () => told.resolve(),
      reportCloseSaveResult: saved.resolve,
      async selectWorkbook() {
        if (isShown) {
          void emit("onChangesRequest");
          await told.promise;
        }
        if (unsaved > 0) {
          expect(host.saved.length).toBe(0);
          void emit("onCloseSaveRequest");
          expect(await saved.promise).toBe(true);
        }
        return host.answers.selectWorkbook?.();
      },
    }),
  });
  await untilOpen();
  isShown = true;
  await page.keyboard.type("41");
  await host.pick(book(8), "二月.xlsx");
  await page.getByRole("button", { name: "文件", exact: true }).click();
  await page.getByRole("menuitem", { name: "打开…" }).click();
  await untilOpen("二月.xlsx");
  expect(host.saved.length).toBe(1);
  expect(await firstCell(host.saved[0])).toBe(41);

  await page.keyboard.type("42");
  await page.keyboard.press("Enter");
  await page.keyboard.press("ControlOrMeta+s");
  await expect.poll(() => host.saved.length).toBe(2);
  expect(await firstCell(host.saved[1])).toBe(42);
  expect(problems).toEqual([]);
  await close();
});

test("text that is typed while the next workbook opens gets into that one", async () => {
  const [chosen, opened] = [deferred(), deferred()];
  let isNext = false;
  const { page, host, untilOpen, problems, close } = await openWorkbookPage({
    bytes: book(7),
    name: "一月.xlsx",
    answers: (host) => ({
      async selectWorkbook() {
        if (isNext) await chosen.promise;
        return host.answers.selectWorkbook?.();
      },
      async readWorkbookRange(request: never) {
        if (isNext) await opened.promise;
        return host.answers.readWorkbookRange?.(request);
      },
    }),
  });
  await untilOpen();
  isNext = true;
  await host.pick(book(8), "二月.xlsx");
  await page.getByRole("button", { name: "文件", exact: true }).click();
  await page.getByRole("menuitem", { name: "打开…" }).click();
  // While people choose a file, the workbook stays visible behind the dialog, which has the focus.
  await expect.poll(() => page.locator("[inert]:has(canvas)").count()).toBe(0);
  chosen.resolve();
  await page.getByRole("textbox", { name: "正在打开…" }).and(page.locator(":focus")).waitFor();
  await page.keyboard.type("42");
  await page.keyboard.press("ControlOrMeta+s");
  opened.resolve();
  await expect.poll(() => host.saved.length).toBe(1);
  expect(await firstCell(host.saved[0])).toBe(42);
  expect(problems).toEqual([]);
  await close();
});

test("the host is told of unsaved changes before a recent or a new workbook replaces the open one", async () => {
  const queued: unknown[] = [];
  let unsaved = 0;
  let told = deferred();
  const { page, host, untilOpen, problems, emit, close } = await openWorkbookPage({
    bytes: book(7),
    name: "一月.xlsx",
    answers: {
      reportChangesTold: () => told.resolve(),
      notifyPendingEdits: (count: number) => {
        unsaved = count;
      },
      listRecentWorkbooks: () => ["/files/二月.xlsx", "/files/一月.xlsx"],
      async queueWorkbook(path: string | null) {
        told = deferred();
        void emit("onChangesRequest");
        await told.promise;
        return queued.push([path, unsaved > 0]) === 1;
      },
    },
  });
  const choose = async (name: string) => {
    await page.getByRole("button", { name: "文件", exact: true }).click();
    await page.getByRole("menuitem", { name }).click();
  };
  await untilOpen();
  await page.keyboard.type("41");
  await host.pick(book(8), "二月.xlsx");
  await choose("最近使用的文件…");
  await page.getByRole("button", { name: "二月.xlsx" }).and(page.locator(":focus")).waitFor();
  await page.keyboard.press("Enter");
  await untilOpen("二月.xlsx");
  await choose("新建");
  await expect
    .poll(() => queued)
    .toEqual([
      ["/files/二月.xlsx", true],
      [null, false],
    ]);
  expect(problems).toEqual([]);
  await close();
});

test("the choice to show formulas is reset for the next workbook", async () => {
  const { page, host, untilOpen, problems, close } = await openWorkbookPage({ bytes: book(7), name: "一月.xlsx" });
  await untilOpen();
  await page.getByRole("tab", { name: "公式" }).click();
  const isShown = (pressed: boolean) => page.getByRole("button", { name: "显示公式", pressed }).waitFor();
  await page.getByRole("button", { name: "显示公式" }).click();
  await isShown(true);
  await host.pick(book(8), "二月.xlsx");
  await page.getByRole("button", { name: "文件", exact: true }).click();
  await page.getByRole("menuitem", { name: "打开…" }).click();
  await untilOpen("二月.xlsx");
  await isShown(false);
  expect(problems).toEqual([]);
  await close();
});
