/** Runs ops as the workspace does, on a fork of a state that nothing may write into. */
import { deepStrictEqual, ok } from "node:assert";
import { openPptx } from "../../file/index.ts";
import { buildDeck, type DeckDescription, type EditedDeck, editDeck } from "../../testing/index.ts";
import { type AppliedRecord, forkOpenedForOps, runTxn } from "../index.ts";
import { freezeDeck } from "./sample-deck.ts";

type Deck = DeckDescription | Uint8Array;

/** Applies ops. Throws if one fails, writes into a record that its fork shares, or makes the package invalid. */
export function applyOps(deck: Deck, ...ops: unknown[]): Promise<EditedDeck<AppliedRecord[]>> {
  return editDeck(deck, (opened) => {
    Object.assign(opened, forkOpenedForOps(freezeDeck({ ...opened }), ops));
    const { records = [], failures = [] } = runTxn(opened, { ops, detached: true });
    deepStrictEqual(
      failures.map(({ error }) => error),
      [],
    );
    return records;
  });
}

/**
 * The message of the error when a batch is refused by a new deck, without the last line, which describes the op's use.
 */
export async function batchRefusal(deck: Deck, ...ops: unknown[]): Promise<string> {
  const opened = await openPptx(deck instanceof Uint8Array ? deck : buildDeck(deck));
  const [failure] = runTxn(opened, { ops, dryRun: true }).failures ?? [];
  ok(failure, "every op was accepted");
  return failure.error.replace(/\nUsage: .*/s, "");
}
