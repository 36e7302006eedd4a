import { expect, test } from "vitest";
import { retypedText } from "./retyped-text.ts";

/** Parses paragraphs with formats: "bold:Sales|plain:up /red:5%" has two paragraphs. "~" is a line break within one. */
const parse = (text: string) =>
  text.split("|").map((paragraph) => ({
    runs: paragraph.split("/").map((run) => {
      const [look = "", words = ""] = run.split(":");
      return { look, text: words.replace("~", "\n") };
    }),
  }));
const print = (paragraphs: ReturnType<typeof parse>) =>
  paragraphs.map(({ runs }) => runs.map(({ look, text }) => `${look}:${text.replace("\n", "~")}`).join("/")).join("|");

const REPORT = "head:经营点评|body:环比 /red:+5%/body:，华东最好。|note:耳机仍为主力。";

test.each([
  [
    "a changed figure",
    REPORT,
    "经营点评\n环比 -12%，华南最好。\n耳机仍为主力。",
    "head:经营点评|body:环比 /red:-12%/body:，华南最好。|note:耳机仍为主力。",
  ],
  ["a line more at the end", REPORT, "经营点评\n环比 +5%，华东最好。\n耳机仍为主力。\n新品", `${REPORT}|note:新品`],
  [
    "one below the heading, and all others changed",
    REPORT,
    "十月点评\n新品上市\n环比 +6%，华东尚可。\n耳机不是主力。",
    "head:十月点评|body:新品上市|body:环比 /red:+6%/body:，华东尚可。|note:耳机不是主力。",
  ],
  [
    "no heading any more",
    REPORT,
    "环比 +5%，华东最好。\n耳机仍为主力。",
    "body:环比 /red:+5%/body:，华东最好。|note:耳机仍为主力。",
  ],
  ["a line cut in two", "head:经营/red:点评|body:a", "经\n营点评\na", "head:经|head:营/red:点评|body:a"],
  ["two joined", "head:经营|body:华东", "经营华东", "head:经营/body:华东"],
  ["something else altogether", REPORT, "A\nB", "head:A|body:B"],
  [
    "a word with the beginning of another",
    "plain:Revenue /red:rose/plain:, costs fell",
    "Revenue dropped, costs fell",
    "plain:Revenue /red:dropped/plain:, costs fell",
  ],
  ["a broken line", "a:one~two|b:three", "one\ntwo!\nthree", "a:one/a:~/a:two!|b:three"],
])("retyped text keeps the formats of the earlier text: %s", (_, earlier, text, retyped) => {
  expect(print(retypedText(parse(earlier), text))).toBe(retyped);
});
