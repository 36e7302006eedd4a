/**
 * Makes thousands of random edits in real workbooks. `QUORVEL_WORKBOOK_EDITS=5000` sets their number for each file,
 * both for edits by hand and by agents. LibreOffice computes the saved files. `QUORVEL_WORKBOOK_SEED=2` results in
 * other edits.
 */
import { existsSync, readdirSync, readFileSync } from "node:fs";
import { join, resolve } from "node:path";
import { strFromU8, strToU8, unzipSync, zipSync } from "fflate";
import { openWorkbookBytes } from "../../../../xlsx-runtime/file/index.ts";
import { throughLibreOffice } from "../../../../xlsx-runtime/testing/saves.ts";
import { gridDataOf } from "../../formulas/testing/file-in-grid.ts";
import {
  type Checkpoint,
  compareEdited,
  compareHeld,
  editAtRandom,
  type RandomRun,
  recompute,
} from "./edit-and-compare.ts";
import { kindsThatDiffer, type Results, resultNamed } from "./shown-results.ts";

const EDITS = Number(process.env.QUORVEL_WORKBOOK_EDITS ?? 0);
const SEED = Number(process.env.QUORVEL_WORKBOOK_SEED ?? 1);
const FOLDER = process.env.QUORVEL_WORKBOOK_CORPUS ?? resolve(import.meta.dirname, "../../../../../shared/corpus/xlsx");
export const REAL_WORKBOOKS =
  EDITS > 0 && existsSync(FOLDER) ? readdirSync(FOLDER).filter((name) => /\.xls[xm]$/.test(name)) : [];

async function resultsInFile(computed: Uint8Array): Promise<Results> {
  const { formulas, data } = gridDataOf(await openWorkbookBytes(computed, "a.xlsx"));
  return new Map(
    formulas.map(({ sheetId, cached, ...cell }) =>
      resultNamed({ ...cell, sheetName: data.sheets[sheetId]?.name ?? "", value: cached }),
    ),
  );
}

/**
 * Removes pivot tables but keeps their values. LibreOffice would lay them out again, and overwrite the cells beside
 * them.
 */
function withoutPivotTables(bytes: Uint8Array): Uint8Array {
  const parts = unzipSync(bytes);
  for (const [path, part] of Object.entries(parts))
    if (path.startsWith("xl/worksheets/_rels/"))
      parts[path] = strToU8(strFromU8(part).replace(/<Relationship\b[^>]*\/pivotTable"[^>]*>/g, ""));
  return zipSync(parts);
}

/** The results of the original file and of all saved ones in another program. */
async function computeElsewhere(files: readonly [Uint8Array, ...Uint8Array[]]): Promise<Results[]> {
  try {
    return await Promise.all((await throughLibreOffice(...files)).map(resultsInFile));
  } catch (error) {
    const takesIt = await throughLibreOffice(files[0]).then(
      () => true,
      () => false,
    );
    if (takesIt) throw error;
    // LibreOffice can't open the original file either, so the files are computed by another grid.
    const computed: Results[] = [];
    for (const file of files) computed.push(await recompute(file));
    return computed;
  }
}

/** Returns the differences between the page and the saved files. `compare` can find additional ones. */
export async function editRealWorkbook(
  name: string,
  editor?: RandomRun["editor"],
  compare: (checkpoints: readonly Checkpoint[]) => Promise<readonly string[]> = async () => [],
): Promise<string[]> {
  const bytes = readFileSync(join(FOLDER, name));
  const opened = await openWorkbookBytes(bytes, name).catch(() => undefined);
  if (!opened) return [];
  const hasPivots = opened.file.sheets.some(({ pivotTables }) => pivotTables.length > 0);
  const forOthers = (file: Uint8Array) => (hasPivots ? withoutPivotTables(file) : file);
  const checkpoints = await editAtRandom({ bytes, seed: SEED, edits: EDITS, every: 50, ...(editor && { editor }) });
  const computed = await computeElsewhere([
    forOthers(bytes),
    ...checkpoints.slice(1).map(({ saved }) => forOthers(saved)),
  ]);
  // Formulas that already differ in the original file are ignored.
  const excused = kindsThatDiffer(checkpoints[0]?.shown ?? new Map(), computed[0] ?? new Map());
  const found = [compareEdited(checkpoints, computed, excused), await compareHeld(checkpoints)];
  return [...found.filter((one) => one !== undefined), ...(await compare(checkpoints))];
}
