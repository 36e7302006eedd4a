/** Opens a deck, edits it, saves it and checks the result, as all tests of edits do. */
import { deepStrictEqual } from "node:assert";
import { type OpenedPptx, openPptx, savePptx } from "../file/index.ts";
import { buildDeck, type DeckDescription } from "./build-deck.ts";
import { newPackageProblems } from "./check-package.ts";

export interface EditedDeck<Result> {
  /** What the edit returned. */
  readonly result: Result;
  /** The document after the edit. */
  readonly opened: OpenedPptx;
  readonly original: Uint8Array;
  readonly saved: Uint8Array;
  /** The saved file after it was opened again. */
  readonly reopened: OpenedPptx;
}

/** Edits a deck. Throws if the saved package has a problem that the original doesn't have. */
export async function editDeck<Result>(
  deck: DeckDescription | Uint8Array,
  edit: (opened: OpenedPptx) => Result | Promise<Result>,
): Promise<EditedDeck<Result>> {
  const original = deck instanceof Uint8Array ? deck : buildDeck(deck);
  const opened = await openPptx(original);
  const result = await edit(opened);
  const saved = await savePptx(opened);
  deepStrictEqual(await newPackageProblems(original, saved), []);
  return { result, opened, original, saved, reopened: await openPptx(saved) };
}
