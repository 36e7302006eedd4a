import { expect, test } from "vitest";
import { buildDeck, shapeXml } from "../../testing/index.ts";
import { agent, FIT_WIDTH, person } from "../testing/edits.ts";
import { testHost } from "../testing/test-workspace.ts";

/** A deck of pages with a line of text each, the company's name and the page's number. */
function report(lines: readonly string[]): Uint8Array {
  const texts = (line: string, at: number) => [line, "Northgate Logistics", String(at + 1)];
  const slides = lines.map((line, at) =>
    texts(line, at)
      .map((text, id) => shapeXml({ id: id + 2, text }))
      .join(""),
  );
  return buildDeck({ slides });
}

const SALES = ["Agenda", "Revenue rose by 12.6% in the third quarter", "New customers brought 39 million", "Thank you"];

test.each([
  ["the deck that it knows", [...SALES.slice(0, 2), "New customers brought 41 million", "Thank you"], true],
  ["another deck of the company", ["Agenda", "Staff grew to 1,286 people", "Hiring takes 37 days", "Thank you"], false],
])("an agent that opens a file under a new path is told of changed texts: %s", async (_, lines, isTold) => {
  const { workspace, put } = testHost();
  const open = async (name: string, deck: Uint8Array) => {
    const path = await put(name, deck);
    const shown = await workspace.open(person(), { path, fitWidthPx: FIT_WIDTH });
    return (await workspace.attachActorToAccess(shown.accessToken, agent())).accessToken;
  };
  const known = workspace.rememberTexts(await open("sales.pptx", report(SALES)));
  const token = await open("new.pptx", report(lines));
  expect(workspace.recallTexts(token, { known, isCertain: false })).toBe(isTold);
  expect(workspace.describeUnknownTexts(token) !== undefined).toBe(isTold);
  expect(workspace.describeChangedPages(token)).toBeUndefined();
});
