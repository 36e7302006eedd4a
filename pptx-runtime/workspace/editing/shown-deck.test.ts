/** A person edits the deck as their page shows it, while an agent adds, moves and removes slides in between. */
import { expect, test } from "vitest";
import { move } from "../testing/edits.ts";
import { randomNumbers } from "../testing/random-actor.ts";
import { editing } from "../testing/test-workspace.ts";

test("an edit changes the slide that the page showed at this place, or none, even if an agent has moved or deleted slides", async () => {
  const { workspace, token, edit, snapshot } = await editing();
  const random = randomNumbers(7);
  const placed = new Map<string, number>();
  let [landed, gone] = [0, 0];
  for (let round = 1; round <= 150; round++) {
    const shown = workspace.presentDeck(token);
    for (let left = random(4); left > 0; left--) {
      const { slideIds } = workspace.presentDeck(token);
      const target = { slide: random(slideIds.length) };
      const changes = [
        { op: "duplicateSlide", target },
        { op: "moveSlide", target, to: random(slideIds.length) },
        ...(slideIds.length > 2 ? [{ op: "deleteSlide", target }] : []),
      ];
      await edit(changes[random(changes.length)] ?? { op: "duplicateSlide", target });
    }
    const place = random(shown.slideIds.length);
    const slideId = shown.slideIds[place] ?? "";
    const request = { commands: [move(place, round)], shown, expectedRevision: () => snapshot().revision };
    const isThere = workspace.presentDeck(token).slideIds.includes(slideId);
    const outcome = await workspace.mutateBatch(token, request).catch(({ code }) => code);
    if (isThere) {
      expect(outcome.transaction.records).toMatchObject([{ slideId }]);
      placed.set(slideId, round);
      landed++;
    } else {
      expect(outcome).toBe("SLIDE_NOT_FOUND");
      gone++;
    }
  }
  expect([landed > 50, gone > 5, placed.size > 5]).toEqual([true, true, true]);
});

test("after the deletion of a slide that the page doesn't show, edits still reach the right slides", async () => {
  const { workspace, token, edit, snapshot } = await editing();
  const shown = workspace.presentDeck(token);
  await edit({ op: "duplicateSlide", target: { slide: 0 } });
  const added = workspace.presentDeck(token).slideIds[1] ?? "";
  const commands = [{ op: "deleteSlide", target: { slide: added } }, move(2, 77)];
  const { transaction } = await workspace.mutateBatch(token, {
    commands,
    shown,
    expectedRevision: () => snapshot().revision,
  });
  expect(transaction.records?.at(-1)).toMatchObject({ slideId: shown.slideIds[2] });
  expect(workspace.presentDeck(token).slideIds).toEqual(shown.slideIds);
});
