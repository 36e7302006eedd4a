/**
 * An agent that carries out random operations. Afterwards, its knowledge of the workbook is compared with the saved
 * file.
 */
import { isDeepStrictEqual } from "node:util";
import { isRecord } from "../../../../shared/index.ts";
import { areaAddress, parseArea } from "../../../../shared/workbook/index.ts";
import { areaFrom } from "../../plans/index.ts";
import { dice } from "../../saving/testing/dice.ts";
import { type Checkpoint, type ComputedBook, openComputed } from "../../saving/testing/edit-and-compare.ts";
import type { RandomEdits } from "../../saving/testing/random-edits.ts";
import type { WorkbookInfo } from "../tool-host.ts";
import { agentsOf } from "./agent-on-file.ts";
import { connectAgent, HANDSHAKE } from "./connected-agent.ts";
import { randomOperations } from "./random-operations.ts";

/** Matches errors of the page itself. Agents should only get reasons that they can understand. */
const BREAKDOWN = /undefined|null|is not a function|is not iterable|The grid refused|Maximum call stack|out of bounds/;

async function agentOn({ runtime, state }: ComputedBook) {
  const { surface } = agentsOf({ gridRef: { current: runtime }, lazyWorkbookRef: { current: state } });
  const agent = await new Promise<ReturnType<typeof connectAgent>>((resolve) => {
    const connected = connectAgent({ ...surface, bindWorkbook: async () => false }, async () => resolve(connected));
    connected.send("handshake", HANDSHAKE);
  });
  let { revision } = HANDSHAKE;
  const request = async (tool: string, input: object) => {
    const reply = await agent.ask(tool, input, { revision });
    revision = reply.endRevision;
    return reply;
  };
  const ask = async (tool: string, input: object) => {
    const { ok, result, error } = await request(tool, input);
    if (!ok) throw new Error(`${tool} ${JSON.stringify(input)} fails: ${error?.message}`);
    return result;
  };
  return { request, ask };
}

type Agent = Awaited<ReturnType<typeof agentOn>>;

/** The maximum numbers of cells in the answers of the tools. */
const [CELLS, FORMATS] = [2000, 200];
const MAX_ROWS = 300;

/** The properties that are only valid as long as the workbook is open, or that aren't saved. */
const PASSING: ReadonlySet<string> = new Set([
  "sheetId",
  "id",
  "chartPath",
  // Conditional formats only move with their cells if there is a page.
  "conditionalFormats",
]);

const LAST_ROW = 900;

/** Merged whole columns end with the grid's rows, whose number isn't saved. */
const withinRows = (merged: unknown) => {
  const area = parseArea(String(merged));
  return area && areaAddress({ ...area, endRow: Math.min(area.endRow, Math.max(area.startRow, LAST_ROW)) });
};

const lasting = (told: unknown): unknown => {
  if (Array.isArray(told))
    return told.map(lasting).sort((one, other) => (JSON.stringify(one) < JSON.stringify(other) ? -1 : 1));
  if (!isRecord(told)) return told;
  const kept = Object.entries(told).filter(([name]) => !PASSING.has(name));
  if (Array.isArray(told.mergedCells)) kept.push(["mergedCells", told.mergedCells.map(withinRows)]);
  // Saving changes the names of new shapes.
  if ("visuals" in told)
    kept.push(["visuals", [told.visuals].flat().map((one) => (isRecord(one) ? { ...one, name: null } : one))]);
  return Object.fromEntries(kept.map(([name, one]) => [name, lasting(one)]));
};

type Sizes = Record<string, { readonly rows: number; readonly columns: number }>;

/**
 * Everything that an agent can read, by sheet. `sizes` are those of the sheets in earlier answers. Saving changes them,
 * since only the file counts empty cells with a format.
 */
async function answersOf({ ask }: Agent, sizes?: Sizes) {
  const info = (await ask("get_workbook_context", {})) as WorkbookInfo;
  const read = sizes ?? Object.fromEntries(info.sheets.map(({ name, rows, columns }) => [name, { rows, columns }]));
  const sheets: Record<string, unknown> = {};
  for (const { id: sheetId, name } of info.sheets) {
    const { rows, columns } = read[name] ?? { rows: 0, columns: 0 };
    const told: unknown[] = [];
    const features = await ask("read_sheet_features", { sheetId });
    const readBy = async (tool: string, most: number) => {
      const width = Math.min(columns, most);
      const height = Math.max(1, Math.floor(most / Math.max(1, width)));
      for (let row = 0; row < Math.min(rows, MAX_ROWS); row += height) {
        const range = areaAddress(areaFrom(row, 0, Math.min(height, rows - row), width));
        const lines = String(await ask(tool, { sheetId, range })).split("\n");
        told.push(...lines.filter((line) => /^[A-Z]+\d+: ./.test(line)));
      }
    };
    await readBy("read_range", CELLS);
    await readBy("read_formats", FORMATS);
    sheets[name] = { told, features: lasting(features) };
  }
  const names = info.definedNames.map(({ name, ref }) => `${name} ${ref.replace(/^=/, "")}`);
  return { names: names.sort(), sheets, sizes: read };
}

type Answers = Awaited<ReturnType<typeof answersOf>>;

/** The answers for an agent that opens the saved file. */
async function answersAfterReload(saved: Uint8Array, sizes: Sizes): Promise<Answers> {
  const book = await openComputed(saved);
  const told = await answersOf(await agentOn(book), sizes);
  book.runtime.univer.dispose();
  return told;
}

/** Creates an agent. `where` says whether the sheets that it changes are visible, which must not make a difference. */
export const agentAtRandom =
  (where: "in front" | "behind" | "anywhere") =>
  (book: ComputedBook, seed: number): RandomEdits => {
    const { workbook } = book;
    const agent = agentOn(book);
    const nextOperation = randomOperations(workbook, seed);
    const roll = dice(seed + 1000);
    const showFor = (sheetId: string | undefined) => {
      const isOwn = where === "anywhere" ? roll(2) === 0 : where === "in front";
      const shown = workbook
        .getSheets()
        .find((sheet) => !sheet.isSheetHidden() && (sheet.getSheetId() === sheetId) === isOwn);
      if (shown) workbook.setActiveSheet(shown);
    };
    return {
      async next() {
        const op = nextOperation();
        showFor("sheetId" in op ? op.sheetId : undefined);
        const plan = { summary: "", capability: HANDSHAKE.capability, operations: [op] };
        const names = new Map(workbook.getSheets().map((sheet) => [sheet.getSheetId(), sheet.getSheetName()]));
        const told = JSON.stringify(op, (_, value) => names.get(value) ?? value);
        const front = workbook.getActiveSheet();
        const done = `${front.getSheetName()} is in front: ${told}`;
        const { request, ask } = await agent;
        let { error } = await request("propose_operations", plan);
        if (error?.code === "XLSX_REVISION_STALE") {
          // After an undo, the agent has to read the workbook again, since cells may have moved.
          await ask("get_workbook_context", {});
          ({ error } = await request("propose_operations", plan));
        }
        if (error && BREAKDOWN.test(error.message)) throw new Error(`${done} breaks down: ${error.message}`);
        const [before, after] = [workbook.getSheetBySheetId(front.getSheetId()), workbook.getActiveSheet()];
        if (before && !before.isSheetHidden() && after.getSheetId() !== front.getSheetId())
          throw new Error(`${done} takes people to ${after.getSheetName()}`);
        return error ? `${done} is refused: ${error.message}` : done;
      },
      told: async () => answersOf(await agent),
    };
  };

/**
 * Compares the answers for the agent with those after the saved file was opened again. Returns the first difference.
 */
export async function compareAnswers(checkpoints: readonly Checkpoint[]): Promise<string | undefined> {
  for (const { told, saved, done } of checkpoints.slice(1)) {
    const difference = differenceOf(told, await answersAfterReload(saved, (told as Answers).sizes));
    if (difference) return [difference, ...done].join("\n  ");
  }
  return undefined;
}

/** Describes the first difference between two records. */
export function differenceOf(one: unknown, other: unknown, place = ""): string | undefined {
  if (isDeepStrictEqual(one, other)) return undefined;
  if (typeof one !== "object" || typeof other !== "object" || !one || !other)
    return `${place} is ${JSON.stringify(one)}, and ${JSON.stringify(other)} elsewhere`;
  for (const name of new Set([...Object.keys(one), ...Object.keys(other)])) {
    const difference = differenceOf(Reflect.get(one, name), Reflect.get(other, name), `${place}/${name}`);
    if (difference) return difference;
  }
  return undefined;
}
