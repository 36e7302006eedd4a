/** Runs ops as the workspace does, on a fork of a state that nothing may write into. */
import { deepStrictEqual, ok } from "node:assert";
import { openPptx } from "../../file/index.ts";
import { buildDeck, type DeckDescription, type EditedDeck, editDeck } from "../../testing/index.ts";
import { type AppliedRecord, forkOpenedForOps, runTxn } from "../index.ts";
import { freezeDeck } from "./sample-deck.ts";

type Deck = DeckDescription | Uint8Array;

/** Throws when an op fails, writes into a record that its fork shares, or leaves the package with a problem. */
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

/** The message with which a batch on a fresh deck is refused, without the usage line that follows it. */
export async function batchRefusal(deck: Deck, ...ops: unknown[]): Promise<string> {
  const opened = await openPptx(deck instanceof Uint8Array ? deck : buildDeck(deck));
  const [failure] = runTxn(opened, { ops, dryRun: true }).failures ?? [];
  ok(failure, "every op was accepted");
  return failure.error.replace(/\nUsage: .*/s, "");
}
