import { expect, test } from "vitest";
import {
  buildDeck,
  comparePackages,
  type DeckDescription,
  packageProblems,
  pictureXml,
  TINY_PNG,
  zipParts,
} from "./index.ts";

const IMAGE = { id: "rId2", type: "image", target: "../media/image1.png" };
const SLIDE = "ppt/slides/slide1.xml";

test("packages are compared part by part", () => {
  const before = zipParts({ a: "1", b: "2", c: "3" });
  const after = zipParts({ b: "2", a: "one", d: "4" });
  expect(comparePackages(before, after)).toEqual({ added: ["d"], removed: ["c"], changed: ["a"], reordered: true });
});

test.each<[DeckDescription, string[]]>([
  [
    {
      masters: [{}, {}],
      layouts: [{}, { master: 1 }],
      slides: [{ layout: 1, shapes: pictureXml("rId2"), rels: [IMAGE] }],
      parts: { "ppt/media/image1.png": TINY_PNG },
    },
    [],
  ],
  [{ slides: [pictureXml("rId2")] }, [`${SLIDE}: r:embed="rId2" names no relationship`]],
  [{ slides: [{ rels: [IMAGE] }] }, [`${SLIDE}: relationship to the missing part ppt/media/image1.png`]],
  [{ parts: { "ppt/a.gif": "" } }, ["ppt/a.gif has no content type", "nothing refers to ppt/a.gif"]],
  [{ contentTypes: { "ppt/gone.xml": "x" } }, ["content type for the missing part ppt/gone.xml"]],
  [
    {
      slides: [{ rels: [IMAGE, { id: "rId3", type: "image", target: "../media/image1.PNG" }] }],
      parts: { "ppt/media/image1.png": TINY_PNG, "ppt/media/image1.PNG": TINY_PNG },
    },
    ["two parts are named ppt/media/image1.png, but for letter case"],
  ],
  [{ slides: ["<p14:x/>"] }, [`${SLIDE}: the prefix of p14:x is not declared`]],
])("the package check finds broken references and unregistered parts (%#)", async (description, problems) => {
  expect(await packageProblems(buildDeck(description))).toEqual(problems);
});
