/** Real workbooks, where a folder of them is at hand. */
import { execFile, spawnSync } from "node:child_process";
import { existsSync, readdirSync } from "node:fs";
import { join, resolve } from "node:path";
import { promisify } from "node:util";
import { describe, it } from "vitest";
import {
  type CellScalar,
  workbookFileSchema,
  workbookFormulaCellsResultSchema,
  workbookRangeResultSchema,
} from "../../shared/workbook/index.ts";
import { windowsOf } from "../testing/windows.ts";
import { openWorkbookFile, WorkbookError } from "./index.ts";

const FOLDER = process.env.QUORVEL_WORKBOOK_CORPUS ?? resolve(import.meta.dirname, "../../../shared/corpus/xlsx");
const NAMES = existsSync(FOLDER) ? readdirSync(FOLDER).filter((name) => /\.xls[xm]?$/.test(name)) : [];
const UNSOUND = /fuzz|crash|bomb|protected_pass|54764/;
const PYTHON = ["python3", "/usr/bin/python3"].find(
  (python) => spawnSync(python, ["-c", "import openpyxl"]).status === 0,
);

type Values = Record<string, [row: number, column: number, value: CellScalar][]>;

/** Absent for the files that openpyxl can't read itself. */
async function openpyxlValues(path: string): Promise<Values | undefined> {
  if (!PYTHON) return undefined;
  const script = resolve(import.meta.dirname, "../testing/openpyxl-values.py");
  return promisify(execFile)(PYTHON, [script, path], { maxBuffer: 2 ** 28 }).then(
    ({ stdout }) => JSON.parse(stdout),
    () => undefined,
  );
}

/** openpyxl leaves escaped characters as they are written. */
function comparable([row, column, value]: Values[string][number]): string {
  const text = JSON.stringify(
    typeof value === "string"
      ? value.replace(/_x([0-9A-F]{4})_/gi, (_, code) => String.fromCharCode(Number.parseInt(code, 16)))
      : value,
  );
  return `${row},${column} ${text}`;
}

describe.skipIf(NAMES.length === 0)("real workbooks", () => {
  it.concurrent.for(NAMES)("%s", { timeout: 120_000 }, async (name, { expect }) => {
    const path = join(FOLDER, name);
    if (UNSOUND.test(name)) return expect(openWorkbookFile(path)).rejects.toBeInstanceOf(WorkbookError);
    const [book, expected] = await Promise.all([openWorkbookFile(path), openpyxlValues(path)]);
    const { sheets, visuals } = workbookFileSchema.parse(book.file);
    for (const [at, sheet] of sheets.entries()) {
      const cells = [...windowsOf(sheet, book.package.sheets[at]!.xml.rows)].flatMap(
        (request) => workbookRangeResultSchema.parse(book.readRange(request)).cells,
      );
      const values = cells
        .filter(({ value }) => value !== null && value !== "")
        .map(({ row, column, value }) => comparable([row, column, value]));
      if (expected?.[sheet.name]) expect(values).toEqual(expected[sheet.name]!.map(comparable));
      workbookFormulaCellsResultSchema.parse(book.readFormulas({ sheetId: sheet.id, compactSharedFormulas: true }));
      for (const { path, cachePath } of sheet.pivotTables) if (cachePath) book.readPivotDefinition({ path, cachePath });
    }
    for (const { id, kind } of visuals) if (kind === "image") expect((await book.readMedia(id)).base64).not.toBe("");
  });
});
