/**
 * Measures common steps with a list of 300,000 rows and 12 columns, and compares them with LibreOffice: how long each
 * takes, and how long the window is blocked meanwhile.
 */
import "../../scripts/prepare.mjs";
import { statSync } from "node:fs";
import { setTimeout as pause } from "node:timers/promises";
import { printRatio, time } from "../../scripts/measure.ts";
import { cellAddress } from "../../shared/workbook/index.ts";
import { hasLibreOffice } from "../../xlsx-runtime/testing/saves.ts";
import { smallWorkbook } from "../../xlsx-runtime/testing/small-workbook.ts";
import { threadWithFiles } from "../conversation/preview-samples.ts";
import { Home, startChat, until, workbookWithKeys } from "../driver/index.ts";
import { type Step, stepsInLibreOffice } from "./libre-office-steps.ts";

const ROWS = 300_000;
const COLUMNS = 12;
const PASTED_ROWS = 50_000;
const PATIENCE_MS = 1_200_000;
/** The maximum time for which the window may be blocked. After a longer time, people think that it has crashed. */
const STANDSTILL_MS = 500;
/** The memory limit. With more, a small computer would have too little left for other programs. */
const MAX_MEMORY_MB = 2048;
const NAME = "订单.xlsx";

const cell = (row: number, column: number) => {
  const [address, value] = [cellAddress(row, column), (row * 7919) % (ROWS + column)];
  return column % 2 ? `<c r="${address}" t="str"><v>n${value}</v></c>` : `<c r="${address}"><v>${value}</v></c>`;
};
const rowXml = (_: unknown, row: number) =>
  `<row r="${row + 1}">${Array.from({ length: COLUMNS }, (_, column) => cell(row, column)).join("")}</row>`;
const list = () => smallWorkbook([{ rows: Array.from({ length: ROWS }, rowXml).join("") }]);

async function stepsHere(home: Home): Promise<Record<Step, number>> {
  const chat = await startChat(home);
  const { window } = chat;
  window.context().setDefaultTimeout(PATIENCE_MS);
  const { open, pathOf } = await threadWithFiles(chat, { [NAME]: list() });
  const start = performance.now();
  await open(NAME);
  const frame = await workbookWithKeys(chat, NAME);
  console.log(`first rows in sight: ${((performance.now() - start) / 1000).toFixed(1)} s`);
  let memory = 0;

  async function measure(what: string, act: () => Promise<unknown>): Promise<number> {
    const watch = await frame.evaluateHandle(`(() => {
      const watch = { longest: 0, last: performance.now() };
      setInterval(() => {
        const now = performance.now();
        watch.longest = Math.max(watch.longest, now - watch.last);
        watch.last = now;
      }, 20);
      return watch;
    })()`);
    const taken = await time(act);
    const longest = await watch.evaluate((value) => (value as { longest: number }).longest);
    printRatio(`longest standstill: ${what}`, longest, "what people bear", STANDSTILL_MS);
    memory = Math.max(memory, Number(await frame.evaluate("performance.memory.usedJSHeapSize / 2 ** 20")));
    return taken;
  }
  const atRest = async () => {
    await pause(500);
    await frame.getByRole("progressbar").waitFor({ state: "detached" });
  };
  async function goTo(address: string): Promise<void> {
    const nameBox = frame.getByRole("textbox", { name: /名称框/ });
    await nameBox.fill(address);
    await nameBox.press("Enter");
  }

  await measure("open", () =>
    frame.waitForFunction(() => performance.getEntriesByName("workbook loaded").length > 0, undefined, {
      timeout: PATIENCE_MS,
    }),
  );
  const opened = performance.now() - start;
  await goTo(`A2:${cellAddress(PASTED_ROWS, COLUMNS - 1)}`);
  await measure("copy", async () => {
    await window.keyboard.press("ControlOrMeta+c");
    await atRest();
  });
  await goTo("N2");
  const count = frame.getByText(`计数: ${(PASTED_ROWS * COLUMNS).toLocaleString("en-US")}`);
  // The number is still that of the copied cells.
  await count.waitFor({ state: "detached" });
  const paste = await measure("paste", async () => {
    await window.keyboard.press("ControlOrMeta+v");
    await count.waitFor();
  });
  await goTo("A2");
  const filter = await measure("filter", async () => {
    await window.keyboard.press("ControlOrMeta+Shift+l");
    await atRest();
  });
  await frame.getByRole("tab", { name: "数据", exact: true }).click();
  const sort = await measure("sort", async () => {
    await frame.getByRole("button", { name: /^升序/ }).first().click();
    await atRest();
  });
  const { mtimeMs } = statSync(pathOf(NAME));
  const save = await measure("save", async () => {
    await window.keyboard.press("ControlOrMeta+s");
    await until("the saved file", () => statSync(pathOf(NAME)).mtimeMs !== mtimeMs, PATIENCE_MS);
  });
  printRatio("memory of the page", memory, "what it may take", MAX_MEMORY_MB, "MB");
  return { open: opened, paste, filter, sort, save };
}

const home = new Home();
try {
  const ours = await stepsHere(home);
  if (hasLibreOffice) {
    const theirs = stepsInLibreOffice(
      {
        path: home.write("list.xlsx", list()),
        area: `A1:${cellAddress(ROWS - 1, COLUMNS - 1)}`,
        copied: `A2:${cellAddress(PASTED_ROWS, COLUMNS - 1)}`,
        pasteAt: "N2",
      },
      home.folder,
    );
    for (const step of ["open", "paste", "filter", "sort", "save"] as const)
      printRatio(step, ours[step], "LibreOffice", theirs[step]);
  }
} finally {
  await home.remove();
}
