/** A long sequence of random transactions, each on a fork of the frozen state before it, as the workspace runs them. */
import { type OpenedPptx, openPptx, savePptx } from "../../file/index.ts";
import { comparePackages, newPackageProblems } from "../../testing/index.ts";
import { forkOpenedForOps, OP_NAMES, type OpRecord, runTxn } from "../index.ts";
import { Dice } from "./dice.ts";
import { strayWrites, unsavedLooks, unsteadyIds } from "./edit-promises.ts";
import { type Donor, randomOp } from "./random-ops.ts";
import { freezeDeck } from "./sample-deck.ts";

export interface Step {
  readonly ops: readonly OpRecord[];
  readonly saved: Uint8Array;
  readonly breaches: readonly string[];
}

/**
 * Matches the errors of the JavaScript engine, such as for a write to a frozen record. These are bugs, unlike refused
 * ops.
 */
const CRASH = /Cannot (assign|add|delete|read|define) |is not (a function|iterable|defined|extensible)/;

export async function* randomRun(original: Uint8Array, donor: Donor, seed: number): AsyncGenerator<Step> {
  const d = new Dice(seed);
  let state = freezeDeck(await openPptx(original));
  let saved = await savePptx(state);
  for (;;) {
    const ops = randomBatch(d, state, donor);
    const edited = forkOpenedForOps(state, ops);
    const { records = [], failures = [] } = runTxn(edited, { ops, detached: true });
    const crashes = failures.map(({ error }) => error).filter((error) => CRASH.test(error));
    if (crashes.length > 0) yield { ops, saved, breaches: crashes };
    if (records.length === 0) continue;

    const file = await savePptx(freezeDeck(edited));
    const reopened = await openPptx(file);
    const { added, removed, changed } = comparePackages(saved, await savePptx(state));
    // Unchanged slides are only compared now and then, which makes a long run faster.
    const known = state.deck.slides.filter(() => !d.oneIn(4));
    const breaches = [
      ...[...added, ...removed, ...changed].map((path) => `${path} changed in the earlier state`),
      ...unsavedLooks(edited, reopened, known),
      ...strayWrites(saved, file, state, ops),
      ...unsteadyIds(state, edited, reopened),
      ...(await newPackageProblems(saved, file)),
    ];
    yield { ops, saved: file, breaches };
    // After a violation, the run continues with the saved file, so that each error is reported only once.
    state = breaches.length > 0 ? freezeDeck(reopened) : edited;
    saved = file;
  }
}

/** Most edits are made on one slide, so that they affect the same elements more often. */
function randomBatch(d: Dice, opened: OpenedPptx, donor: Donor): OpRecord[] {
  const { slides } = opened.deck;
  const slide = d.oneIn(4) ? d.pick(slides) : slides.reduce((a, b) => (b.elements.length > a.elements.length ? b : a));
  const names = d.list(d.of(1, 1, 3), () => d.pick(OP_NAMES) ?? []).flat();
  return slide ? names.map((name) => randomOp(name, { d, opened, slide, donor })) : [];
}
