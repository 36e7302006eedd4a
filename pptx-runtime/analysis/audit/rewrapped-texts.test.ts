import { expect, test } from "vitest";
import { pageOf, text } from "../testing/pages.ts";
import { rewrappedTextIssues } from "./rewrapped-texts.ts";

const SENTENCE = "门店全部开业，客流上升";

test.each([
  ["breaks within a word", "设计确认", 80, 64, 'reads "设计确 / 认"'],
  ["leaves a single character on its last line", SENTENCE, 220, 204, "升"],
  ["breaks between two words", "设计确认", 80, 44, undefined],
  ["is a sentence", SENTENCE, 220, 130, undefined],
  ["had two lines already", "设计确认", 64, 62, undefined],
])("a label that has begun to wrap is reported only if it breaks badly: a label that %s", async (...row) => {
  const [, words, was, now, finding] = row;
  const [before, after] = await Promise.all([was, now].map((w) => pageOf([text(2, [100, 100, w, 60], words)])));
  expect(rewrappedTextIssues(before!, after!).join()).toEqual(finding ? expect.stringContaining(finding) : "");
});

test("a text that has grown down to the next heading is reported", async () => {
  const heading = text(3, [100, 146, 300, 24], "Next steps");
  const pageWith = (words: string) => pageOf([text(2, [100, 100, 300, 48], words), heading]);
  const [short, long] = await Promise.all(
    ["Two shops open", "Two shops open in May, and another in June"].map(pageWith),
  );
  expect(rewrappedTextIssues(short!, long!)).toEqual([
    expect.stringContaining('e_2"Two shops open in …" now reaches e_3'),
  ]);
  expect(rewrappedTextIssues(long!, short!)).toEqual([]);
});
