import { expect, test } from "vitest";
import { comparePackages, editDeck, NAMESPACES, shapeXml } from "../../../testing/index.ts";
import { getSlideNotes, setSlideNotes } from "../../index.ts";
import { captures, partOf } from "../deck.fixture.ts";

const SLIDE = "ppt/slides/slide1.xml";
const NOTES = "ppt/notesSlides/notesSlide1.xml";

test.each([
  ["", ""],
  ["a\n\nb", "a\n\nb"],
  ["a\n", "a"],
  ["\n\n", ""],
  ["<&> $& $1", "<&> $& $1"],
])("notes %j read back as %j, and their parts are made once", async (text, read) => {
  const { original, saved, reopened } = await editDeck({}, (opened) => {
    setSlideNotes(opened, 0, "earlier");
    setSlideNotes(opened, 0, text);
  });
  expect(getSlideNotes(reopened.archive, SLIDE)).toBe(read);
  expect(comparePackages(original, saved).added.filter((path) => path.endsWith(".xml"))).toEqual([
    "ppt/notesMasters/notesMaster1.xml",
    "ppt/theme/theme2.xml",
    NOTES,
  ]);
  expect(partOf(reopened, "ppt/presentation.xml")).toContain("</p:sldMasterIdLst><p:notesMasterIdLst>");
});

function deckWithNotes(content: string | null) {
  return {
    slides: [{ rels: [{ id: "rId2", type: "notesSlide", target: "../notesSlides/notesSlide1.xml" }] }],
    parts: { [NOTES]: content && `<p:notes ${NAMESPACES}><p:cSld>${content}</p:cSld></p:notes>` },
  };
}

test.each([
  ["a body without text", shapeXml({ id: 3, placeholder: 'type="body"' }), ["3"]],
  ["no body, and its usual id taken", shapeXml({ id: 3, text: "other" }), ["3", "4"]],
])("a notes slide with %s takes notes", async (_, shapes, ids) => {
  const { reopened } = await editDeck(deckWithNotes(`<p:spTree>${shapes}</p:spTree>`), (o) =>
    setSlideNotes(o, 0, "new"),
  );
  expect(getSlideNotes(reopened.archive, SLIDE)).toBe("new");
  expect(captures(partOf(reopened, NOTES), /cNvPr id="(\d+)"/g)).toEqual(ids);
});

test.each([null, "<p:bg/>"])("a notes slide that can't take notes is reported: %s", async (content) => {
  expect((await editDeck(deckWithNotes(content), (o) => setSlideNotes(o, 0, "lost"))).result).toBe(false);
});

test("a line break keeps words apart", async () => {
  const paragraphs = "<a:p><a:r><a:t>one</a:t></a:r><a:br><a:rPr/></a:br><a:r><a:t>two</a:t></a:r></a:p>";
  const deck = deckWithNotes(`<p:spTree>${shapeXml({ placeholder: 'type="body"', paragraphs })}</p:spTree>`);
  expect(getSlideNotes((await editDeck(deck, () => {})).opened.archive, SLIDE)).toBe("one\ntwo");
});
