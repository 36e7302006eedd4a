import { expect, test } from "vitest";
import { parseXml } from "./index.ts";
import { isSurelyWellFormed } from "./well-formed.ts";

const XML = `<?xml version="1.0"?>
<a:b c="1" d='>"'><e/>text &amp; &#10;&#x1F600;<f g="2" ><g></g></f></a:b>
`;

test("XML only counts as well-formed if it can be parsed, whichever character is wrong", () => {
  expect(isSurelyWellFormed(XML)).toBe(true);
  const accepted = [...XML].flatMap((_, at) =>
    ["", "<", ">", "/", "=", '"', "'", " ", "!", "?", "&", "f", "<f>", "</f>"]
      .map((wrong) => XML.slice(0, at) + wrong + XML.slice(at + 1))
      .filter(isSurelyWellFormed),
  );
  expect(accepted.length).toBeGreaterThan(100);
  for (const xml of accepted) expect(() => parseXml(xml), xml).not.toThrow();
});
