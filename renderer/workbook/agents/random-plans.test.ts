import { afterEach, describe, expect, it, vi } from "vitest";
import { compareEdited, compareHeld, editAtRandom, recompute } from "../saving/testing/edit-and-compare.ts";
import { editRealWorkbook, REAL_WORKBOOKS } from "../saving/testing/real-workbooks.ts";
import type { Results } from "../saving/testing/shown-results.ts";
import { agentAtRandom, compareAnswers, differenceOf } from "./testing/agent-at-random.ts";
import { officeBook } from "./testing/office-book.ts";

afterEach(() => vi.unstubAllGlobals());

it.each([1, 2, 3, 4])(
  "agents' changes are the same on the page, in their answers and in the file, whichever sheet is visible (%i)",
  async (seed) => {
    const run = { bytes: officeBook(), seed, edits: 25, every: 5 };
    const checkpoints = await editAtRandom({ ...run, editor: agentAtRandom("behind") });
    const inFront = await editAtRandom({ ...run, editor: agentAtRandom("in front") });
    const computed: Results[] = [];
    for (const { saved } of checkpoints) computed.push(await recompute(saved));
    expect(compareEdited(checkpoints, computed)).toBeUndefined();
    expect(await compareHeld(checkpoints)).toBeUndefined();
    expect(await compareAnswers(checkpoints)).toBeUndefined();
    for (const [at, { told, done }] of checkpoints.entries())
      expect(differenceOf(told, inFront[at]?.told), done.join("\n")).toBeUndefined();
  },
);

describe.skipIf(REAL_WORKBOOKS.length === 0)("real workbooks, changed by agents and computed by LibreOffice", () => {
  it.each(REAL_WORKBOOKS)("%s", { timeout: 3_600_000 }, async (name) => {
    const found = await editRealWorkbook(name, agentAtRandom("anywhere"), async (checkpoints) =>
      [await compareAnswers(checkpoints)].filter((one) => one !== undefined),
    );
    expect(found).toEqual([]);
  });
});
