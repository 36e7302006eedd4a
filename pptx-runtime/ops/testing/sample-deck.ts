/** A small deck with one element of every kind, and functions that run ops on it and examine the result. */
import { isRecord } from "../../../shared/index.ts";
import {
  addChart,
  addSlideComment,
  type OpenedPptx,
  openPptx,
  patchedElementXml,
  type SlideElement,
  savePptx,
  setSections,
} from "../../file/index.ts";
import { buildDeck, groupXml, pictureXml, shapeXml, solidFillXml, TINY_PNG, tableXml } from "../../testing/index.ts";
import { type AppliedRecord, findElementByRef, runTxn } from "../index.ts";

/** The elements of the first slide. The connector runs from the title's bottom to the shape's top. */
export const EL = {
  text: "e_2",
  shape: "e_3",
  picture: "e_4",
  table: "e_5",
  connector: "e_6",
  group: "e_7",
  child: "e_8",
  childPicture: "e_9",
  chart: "e_10",
};

export const LAYOUT_PATH = "ppt/slideLayouts/slideLayout1.xml";

const TITLE = shapeXml({ placeholder: 'type="title"', text: "Title", box: [0, 0, 9000, 1000] });

const CONNECTOR =
  '<p:cxnSp><p:nvCxnSpPr><p:cNvPr id="6" name="Connector"/><p:cNvCxnSpPr><a:stCxn id="2" idx="2"/><a:endCxn id="3" idx="0"/></p:cNvCxnSpPr><p:nvPr/></p:nvCxnSpPr>' +
  '<p:spPr><a:xfrm><a:off x="500" y="200"/><a:ext cx="0" cy="800"/></a:xfrm><a:prstGeom prst="line"><a:avLst/></a:prstGeom>' +
  `<a:ln>${solidFillXml("000000")}<a:tailEnd type="triangle"/></a:ln></p:spPr></p:cxnSp>`;

const DOUBLED_GROUP = groupXml(
  [
    shapeXml({ id: 8, text: "Child", preset: "roundRect", box: [0, 0, 50, 50] }),
    pictureXml("rId2", { id: 9, box: [50, 0, 50, 50] }),
  ],
  { id: 7, box: [100, 100, 200, 100] },
).replace(
  '<a:chOff x="100" y="100"/><a:chExt cx="200" cy="100"/>',
  '<a:chOff x="0" y="0"/><a:chExt cx="100" cy="50"/>',
);

const SAMPLE_FILE = buildDeck({
  slides: [
    {
      shapes: [
        shapeXml({ id: 2, text: "Hello\nWorld", box: [0, 0, 1000, 200] }),
        shapeXml({ id: 3, preset: "roundRect", properties: solidFillXml("336699"), box: [0, 1000, 1000, 200] }),
        pictureXml("rId2", { id: 4 }),
        tableXml(
          [
            ["a", "b"],
            ["c", "d"],
          ],
          { id: 5 },
        ),
        CONNECTOR,
        DOUBLED_GROUP,
      ],
      rels: [{ id: "rId2", type: "image", target: "../media/image1.png" }],
    },
    shapeXml({ text: "Second" }),
    shapeXml({ text: "Third" }),
  ],
  layouts: [{ shapes: TITLE }, { shapes: TITLE }],
  parts: { "ppt/media/image1.png": TINY_PNG },
});

/** Three slides in two sections; the first also has a chart and a comment. */
export async function openSampleDeck(): Promise<OpenedPptx> {
  const opened = await openPptx(SAMPLE_FILE);
  const offset = { x: 0, y: 0, cx: 3000000, cy: 2000000 };
  addChart(opened, 0, { kind: "bar", title: "Sales", categories: ["A"], series: [{ name: "S", values: [1] }], offset });
  addSlideComment(opened, 0, { author: "Ann", text: "Look" });
  setSections(opened, [
    { id: "{A}", name: "One", slideIndices: [0] },
    { id: "{B}", name: "Two", slideIndices: [1, 2] },
  ]);
  return opened;
}

/** An op on an element of the first slide. */
export function on(el: string, op: string, fields: object = {}) {
  return { op, target: { slide: 0, el }, ...fields };
}

/** Runs ops, and throws if one fails. */
export function apply(opened: OpenedPptx, ...ops: unknown[]): AppliedRecord[] {
  const { records, failures } = runTxn(opened, { ops });
  if (!records) throw new Error(failures?.map(({ error }) => error).join("\n"));
  return records;
}

/** The message of the error when an op is refused, without the last line, which describes the op's use. */
export function refusalOf(opened: OpenedPptx, op: unknown): string | undefined {
  return runTxn(opened, { ops: [op], dryRun: true }).failures?.[0]?.error.split("\n")[0];
}

export function element({ deck }: OpenedPptx, ref: string): SlideElement {
  const found = deck.slides[0] && findElementByRef(deck.slides[0], ref);
  if (!found) throw new Error(`no element ${ref}`);
  return found;
}

/** The element's XML as another program would find it in the saved file. */
export async function savedXml(opened: OpenedPptx, ref: string): Promise<string> {
  return patchedElementXml(element(await openPptx(await savePptx(opened)), ref));
}

/** Freezes the deck's records, so that every write to them throws. */
export function freezeDeck(opened: OpenedPptx): OpenedPptx {
  freeze(opened.deck);
  return Object.freeze(opened);
}

/** Slides that weren't read yet are read here, and then frozen like the others. */
function freeze(value: unknown): void {
  if (!Array.isArray(value) && !isRecord(value)) return;
  Object.values(value).forEach(freeze);
  Object.freeze(value);
}
