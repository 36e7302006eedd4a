/** The methods for whole slides, their order and sections, and settings of the deck. */
import { clamp, compact, sumOf } from "../../../shared/index.ts";
import { newPageCommands, planNewPage, readPageTemplate } from "../../authoring/index.ts";
import { COMMENT_AUTHOR, type SlidesResult } from "../../contract/index.ts";
import type { OpName, OpRecord } from "../../ops/index.ts";
import type { Call, Routes } from "../call.ts";
import {
  allSlides,
  applied,
  changeDeck,
  changeSlide,
  inDeckUnits,
  indexOf,
  mutate,
  read,
  slidesNamed,
} from "../document.ts";
import { deleteElementOp, elementOp, slideOp } from "../edit-ops.ts";
import { failureOf, reported } from "../transactions.ts";
import { setImageBackground } from "./pictures.ts";

async function addSlideAfter(call: Call, op: OpName, sourceIndex: number, fields?: object) {
  const { transaction } = await mutate(call, [slideOp(op, sourceIndex, fields)]);
  if (!transaction.applied) return null;
  return { slides: allSlides(call), index: Number(reported(transaction.records?.[0], "index")) };
}

async function reorder(call: Call, op: OpRecord) {
  const slides = await changeDeck(call, [op]);
  return slides && { slides, sections: read(call, "getSections") };
}

async function changeSections(call: Call, op: OpName, fields: object) {
  return (await applied(call, [{ op, ...fields }])) ? read(call, "getSections") : null;
}

async function changeComments(call: Call, op: OpName, slideIndex: number, fields: object) {
  return (await applied(call, [slideOp(op, slideIndex, fields)])) ? read(call, "getComments", slideIndex) : null;
}

type HeaderFooter = SlidesResult<"getHeaderFooter">;

const NO_HEADER_FOOTER: HeaderFooter = { footer: null, slideNum: false, date: null };

function headerFooterOps(call: Call, index: number, wanted: HeaderFooter): OpRecord[] {
  const { workspace, accessToken } = call;
  const { removed, rewritten, added } = workspace.prepareHeaderFooter(accessToken, indexOf(call, index), wanted);
  return [
    ...removed.map((sourceId) => deleteElementOp({ slideIndex: index, sourceId })),
    ...rewritten.map(({ id, ...run }) =>
      elementOp("setText", { slideIndex: index, sourceId: id }, { paragraphs: [{ runs: [run] }] }),
    ),
    ...(added.length > 0 ? [slideOp("pasteElements", index, { items: added, dx: 0, dy: 0 })] : []),
  ];
}

/** Handles a method that only returns whether it worked. */
function asSetting(op: OpName) {
  return (call: Call, { slideIndex, ...fields }: { slideIndex: number }) =>
    applied(
      call,
      slidesNamed(call, slideIndex).map((index) => slideOp(op, index, fields)),
    );
}

function writing(el: string, text: string): OpRecord {
  const paragraphs = text.split("\n").map((line) => ({ runs: [{ text: line }] }));
  return { op: "setText", target: { el }, paragraphs };
}

export const DECK_ROUTES = {
  addSlide: (call, { sourceIndex, clearText }) => addSlideAfter(call, "duplicateSlide", sourceIndex, { clearText }),
  addBlankSlide: (call, { sourceIndex }) => addSlideAfter(call, "addBlankSlide", sourceIndex),
  addSlideWithLayout: (call, { sourceIndex, layoutPath }) =>
    addSlideAfter(call, "addSlideWithLayout", sourceIndex, { layoutPath }),
  addSlideLike(call, { slideIndex, title, text }) {
    const { workspace, accessToken } = call;
    const slides = allSlides(call);
    const shown = workspace.presentDeck(accessToken);
    const before = clamp(slideIndex, 1, call.shown.slideIds.length) - 1;
    const anchor = indexOf(call, before);
    const place = slideIndex === 0 ? 0 : anchor + 1;
    const deck = { slides, ...readPageTemplate(workspace, accessToken, slides, anchor) };
    const plan = planNewPage(
      deck,
      anchor,
      [writing("@title", title), ...(text ? [writing("@body", text)] : [])],
      place,
    );
    const { commands } = newPageCommands(
      plan,
      anchor,
      (index, ids) => workspace.copyElementsData(accessToken, index, ids),
      (ops) => inDeckUnits(call, slides, ops),
      place,
    );
    return changeDeck(call, commands, { shown, isByModel: true }).then(
      (changed) => changed && { slides: changed, index: place },
    );
  },
  deleteSlide: (call, index) => changeDeck(call, [slideOp("deleteSlide", index)]),
  moveSlide: (call, { fromIndex, toIndex }) => reorder(call, slideOp("moveSlide", fromIndex, { to: toIndex })),

  setSlideLayout: (call, { slideIndex, layoutPath }) =>
    changeSlide(call, slideIndex, [slideOp("setSlideLayout", slideIndex, { layoutPath })]),
  setSlideHidden: (call, { slideIndex, hidden }) =>
    changeSlide(call, slideIndex, [slideOp("setHidden", slideIndex, { hidden })]),
  editBackground(call, background) {
    if (background.kind === "image") return setImageBackground(call, background);
    const { slideIndex, fitWidthPx: _, kind, ...paint } = background;
    const fields = { ...paint, kind: kind === "hideGraphics" ? "graphics" : kind };
    const ops = slidesNamed(call, slideIndex).map((index) => slideOp("setBackground", index, fields));
    return changeDeck(call, ops);
  },
  setTransition: asSetting("setTransition"),
  setAnimations: asSetting("setAnimations"),
  setNotes: asSetting("setNotes"),
  setHeaderFooter(call, { slideIndices, notOnFirst, ...wanted }) {
    const ops = slideIndices.flatMap((index) =>
      headerFooterOps(call, index, notOnFirst && indexOf(call, index) === 0 ? NO_HEADER_FOOTER : wanted),
    );
    return ops.length === 0 || applied(call, ops);
  },
  addComment: (call, { slideIndex, text }) =>
    changeComments(call, "addComment", slideIndex, { text, author: COMMENT_AUTHOR }),
  deleteComment: (call, { slideIndex, ...key }) => changeComments(call, "deleteComment", slideIndex, key),

  setSlideSize: (call, size) => changeDeck(call, [{ op: "setSlideSize", ...size }]),
  async findReplace(call, search) {
    const { transaction } = await mutate(call, [compact({ op: "findReplace", ...search })]);
    if (!transaction.applied) return null;
    const counts = (transaction.records ?? []).map((record) => Number(reported(record, "count") ?? 0));
    return { count: sumOf(counts), slides: allSlides(call) };
  },
  async applyTheme(call, { fitWidthPx: _, ...theme }) {
    const { transaction } = await mutate(call, [compact({ op: "applyTheme", ...theme })]);
    return transaction.applied ? allSlides(call) : failureOf(transaction, "the theme was rejected");
  },

  setSections: (call, sections) => changeSections(call, "setSections", { sections }),
  addSection: (call, edit) => changeSections(call, "addSection", edit),
  renameSection: (call, edit) => changeSections(call, "renameSection", edit),
  removeSection: (call, edit) => changeSections(call, "removeSection", edit),
  moveSection: (call, edit) => reorder(call, { op: "moveSection", ...edit }),
} satisfies Partial<Routes>;
