import { expect, test } from "vitest";
import { textUpTo } from "./document-text.ts";
import { pieceOf } from "./text-piece.ts";

test("a long PDF is read as far as necessary, and each piece tells where to go on", async () => {
  const pages = ["One\n\n", "Two\n\n", "Three"];
  const insertionInks: ReadonlySet<string> = new Set();
  const known = { lineEnds: { words: new Set<string>(), areSpacesWritten: false }, insertionInks };
  const asked: number[] = [];
  const readOn = async (rest = { nextPage: 1, ...known }) => {
    asked.push(rest.nextPage);
    const nextPage = rest.nextPage + 1;
    return { text: pages[rest.nextPage - 1], ...(nextPage <= pages.length && { rest: { nextPage, ...known } }) };
  };
  const first = await textUpTo(0, undefined, readOn);
  expect(pieceOf(first.text ?? "", 0, undefined, first.rest?.nextPage)).toMatch(
    /^One\n\(5 characters before page 2, .* offset 5\)$/,
  );
  const second = await textUpTo(5, first, readOn);
  expect(pieceOf(second.text ?? "", 5, undefined, second.rest?.nextPage)).toMatch(
    /^Two\n\(10 characters before page 3, .* offset 10\)$/,
  );
  expect(asked).toEqual([1, 2]);
  expect(await textUpTo(Number.POSITIVE_INFINITY, second, readOn)).toEqual({ text: pages.join("") });
});
