import { expect, test } from "vitest";
import { comparePackages, editDeck, NAMESPACES } from "../../../testing/index.ts";
import { addSlideComment, deleteSlideComment, getSlideComments } from "../../index.ts";
import { captures, partOf } from "../deck.fixture.ts";

const SLIDE = "ppt/slides/slide1.xml";

test("comments are numbered by author across slides, and read back as added", async () => {
  const { result, reopened } = await editDeck({ slides: ["", ""] }, (opened) => [
    addSlideComment(opened, 0, { author: " ann  lee", text: "<a> & $&\nb" }),
    addSlideComment(opened, 0, { author: "$& 𠮷", text: "second" }),
    addSlideComment(opened, 1, { author: " ann  lee", text: "third" }),
    addSlideComment(opened, 2, { author: "Nobody", text: "nowhere" }),
  ]);
  expect(result).toMatchObject([
    { authorId: 0, idx: 1, initials: "AL" },
    { authorId: 1, idx: 1, initials: "$𠮷" },
    { authorId: 0, idx: 2 },
    null,
  ]);
  expect(getSlideComments(reopened.archive, SLIDE)).toEqual(result.slice(0, 2));
  expect(captures(partOf(reopened, "ppt/comments/comment1.xml"), /<p:pos x="(\d+)"/g)).toEqual(["10", "16"]);
});

test("the part is deleted with its last comment, and a number is never used again", async () => {
  const comment = { author: "Ann", text: "text" };
  const { original, saved } = await editDeck({ slides: ["", ""] }, (opened) => {
    addSlideComment(opened, 0, comment);
    expect(deleteSlideComment(opened, 1, { authorId: 0, idx: 1 })).toBe(false);
    expect(deleteSlideComment(opened, 0, { authorId: 0, idx: 2 })).toBe(false);
    expect(deleteSlideComment(opened, 0, { authorId: 0, idx: 1 })).toBe(true);
    expect(addSlideComment(opened, 0, comment)?.idx).toBe(2);
    deleteSlideComment(opened, 0, { authorId: 0, idx: 2 });
  });
  expect(comparePackages(original, saved).added).toEqual(["ppt/commentAuthors.xml"]);
});

test("an author is recognised even if their entry has extensions", async () => {
  const author = '<p:cmAuthor id="4" name="Ann" initials="X" lastIdx="7" clrIdx="0"><p:extLst/></p:cmAuthor>';
  const parts = { "ppt/commentAuthors.xml": `<p:cmAuthorLst ${NAMESPACES}>${author}</p:cmAuthorLst>` };
  const { reopened } = await editDeck({ parts }, (opened) => addSlideComment(opened, 0, { author: "Ann", text: "" }));
  expect(getSlideComments(reopened.archive, SLIDE)).toMatchObject([
    { authorId: 4, idx: 8, author: "Ann", initials: "X" },
  ]);
});
