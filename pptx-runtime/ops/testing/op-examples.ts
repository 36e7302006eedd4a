/** A valid instance of every op for the sample deck. If the catalogue has an example, that is used. */
import { EMU_PER_PX, isRecord, mapValues } from "../../../shared/index.ts";
import { copyElementData, copySlide, extractMergeSlideSource, type OpenedPptx, openPptx } from "../../file/index.ts";
import { buildDeck, shapeXml, TINY_PNG } from "../../testing/index.ts";
import { OP_DOCS, type OpGroup, type OpName, type OpRecord, type OpWithoutExample } from "../index.ts";
import { EL, element, LAYOUT_PATH } from "./sample-deck.ts";

type Fields = Record<string, unknown>;

const offset = { x: 0, y: 0, cx: 952500, cy: 952500 };
const image = { bytes: TINY_PNG, ext: "png" };
const theme = { name: "Plum", colors: { accent1: "#663399", lt1: "#FFFFF0" } };

const GROUP_TARGETS: Partial<Record<OpGroup, string>> = { text: EL.text, element: EL.text, table: EL.table };

/** Other targets for operations that can't use the element of their group. */
const TARGETS: Partial<Record<OpName, string>> = {
  setConnectorEndpoints: EL.connector,
  setPictureSrcRect: EL.picture,
  setPictureOpacity: EL.picture,
  replacePicture: EL.picture,
  ungroupElement: EL.group,
  setShapeAdjust: EL.shape,
  setChart: EL.chart,
  setChartText: EL.chart,
};

type Example = Fields | ((opened: OpenedPptx) => Fields | Promise<Fields>);

/** The fields of the ops for which the catalogue has no example. */
const FIELDS: Partial<Record<OpName, Example>> = {
  deleteElement: {},
  setConnectorEndpoints: {
    p1: { x: 0, y: 0 },
    p2: { x: 10, y: 10 },
    start: { targetId: EL.picture, idx: 1 },
    end: null,
  },
  flipElements: { els: [EL.text, EL.shape], axis: "h" },
  setPictureSrcRect: { srcRect: { l: 0.1, t: 0, r: 0.1, b: 0 }, box: offset },
  setPictureOpacity: { opacity: 0.5 },
  reorderElement: { dir: "front" },
  groupElements: { els: [EL.text, EL.picture] },
  ungroupElement: {},
  setShapeGeometry: { prst: "ellipse" },
  setShapeAdjust: { adjust: { adj: 25000 } },
  setTextAnchor: { anchor: "bottom" },
  setEffects: { effects: { glow: { color: "#FF000080", radius: 63500 } } },
  setLink: { link: { kind: "url", url: "https://example.com/" } },
  setImageFill: { source: image },
  setImageFillBatch: { targets: [{ sourceId: EL.shape }, { sourceId: EL.child, groupId: EL.group }], source: image },
  addPicture: { ...image, offset },
  addMedia: { kind: "audio", bytes: new Uint8Array([1, 2, 3]), ext: "mp3", offset },
  setCustomGeometry: { customGeometry: { path: "M 0 0 L 1 0 L 1 1 Z" } },
  replacePicture: { bytes: new Uint8Array([...TINY_PNG, 0]), ext: "png" },
  pasteElements: (opened) => ({
    items: opened.deck.slides.slice(0, 1).map((slide) => copyElementData(opened, slide, element(opened, EL.picture))),
    dx: 100,
    dy: 100,
  }),
  setTableCell: { row: 0, col: 1, paragraphs: [{ runs: [{ text: "x" }] }] },
  tableMerge: { kind: "merge-right", row: 0, col: 0 },
  tableStructure: { kind: "insert-row", index: 0 },
  setTableRowHeight: { row: 0, hEmu: 500000 },
  setTableCellAnchor: { row: 0, col: 0, anchor: "middle" },
  setTableColWidth: { col: 0, wEmu: 500000 },
  setChartText: { edits: [{ field: "title", replace: "Costs" }] },
  deleteSlide: {},
  addBlankSlide: {},
  duplicateSlide: { clearText: true },
  addSlideWithLayout: { layoutPath: LAYOUT_PATH, headerFooter: { footer: "Plan", slideNum: true, date: null } },
  pasteSlide: (opened) => ({ afterIndex: 1, bundle: copySlide(opened, 0) }),
  insertSlidePptx: async () => ({ source: await extractMergeSlideSource(buildDeck({ slides: [shapeXml()] })), at: 1 }),
  moveSlide: { to: 2 },
  setSlideLayout: { layoutPath: "ppt/slideLayouts/slideLayout2.xml" },
  setHidden: { hidden: true },
  setTransition: { kind: "fade" },
  setAdvanceTime: { ms: 3000 },
  setAnimations: { items: [{ sourceId: EL.text, effect: "fade", trigger: "onClick", durationMs: 500, delayMs: 0 }] },
  setNotes: { text: "Speak slowly" },
  addComment: { text: "Fine", author: "Bo" },
  deleteComment: { authorId: 0, idx: 1 },
  setSlideSize: { cx: 9144000, cy: 6858000 },
  findReplace: { find: "Second", replace: "Next" },
  setSections: { sections: [{ name: "All", slideIndices: [0, 1, 2] }] },
  applyTheme: theme,
  createTemplateFamily: {
    family: {
      name: "Plum",
      theme,
      layouts: [{ name: "Title", slots: [{ name: "Title", type: "title", idx: "0", offset }] }],
    },
  },
  installTemplateLayout: async () => ({ bundle: copySlide(await openOtherTemplate(), 0) }),
  addSection: { atSlideIndex: 2, name: "Three" },
  renameSection: { id: "{A}", name: "First" },
  removeSection: { id: "{B}" },
  moveSection: { id: "{B}", dir: "up" },
} satisfies Record<OpWithoutExample, Example>;

function openOtherTemplate(): Promise<OpenedPptx> {
  return openPptx(buildDeck({ layouts: [{ name: "Other", shapes: shapeXml() }] }));
}

export async function exampleOp(name: OpName, opened: OpenedPptx): Promise<OpRecord> {
  const { group, example } = OP_DOCS[name];
  const own = FIELDS[name];
  const fields = example ? inEmu(example) : typeof own === "function" ? await own(opened) : own;
  const el = TARGETS[name] ?? GROUP_TARGETS[group];
  return { op: name, ...(group !== "deck" && { target: { slide: 0, ...(el && { el }) } }), ...fields };
}

/** Converts the catalogue's lengths, which are in px, to EMU. */
function inEmu(fields: Readonly<Fields>): Fields {
  const emu = (px: unknown) => Number(px) * EMU_PER_PX;
  return mapValues(fields, (value, key) => {
    if (Array.isArray(value)) return key === "colWidths" || key === "rowHeights" ? value.map(emu) : value;
    if (!isRecord(value)) return key === "width" ? emu(value) : value;
    if (key === "stroke") return { color: value.color, widthEmu: emu(value.width) };
    return key === "box" || key === "offset" ? mapValues(value, emu) : inEmu(value);
  });
}
