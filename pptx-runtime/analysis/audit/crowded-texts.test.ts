import { expect, test } from "vitest";
import { pageOf, text } from "../testing/pages.ts";
import { crowdedTextIssues } from "./crowded-texts.ts";

const POINT = "We raise all prices in March";

test.each([
  ["grows by a line and then touches the next heading", 236, `${POINT}\n${POINT}`, 1],
  ["grows, and leaves the usual space", 270, `${POINT}\n${POINT}`, 0],
  ["is as close as it was", 212, "We lower all prices in March", 0],
])("a text that %s", async (_, y, words, count) => {
  const page = (said: string) => pageOf([text(2, [80, 180, 500, 30], said), text(3, [80, y, 500, 30], "Staff")]);
  const issues = crowdedTextIssues(await page(POINT), await page(words));
  expect(issues).toEqual(
    Array(count).fill(expect.stringMatching(/^Too close: e_2"We raise.*" now ends right above e_3"Staff"/)),
  );
});
