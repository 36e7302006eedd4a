/**
 * Tests each method that changes a real deck: the answer shows the change, it is still there after saving and opening,
 * and it can be undone in one step.
 */
import { expect, test } from "vitest";
import { hasTrait, methodsWith, type SlidesArgs, type SlidesMethod } from "../contract/index.ts";
import { comparePackages, NO_DIFFERENCE, newPackageProblems } from "../testing/index.ts";
import {
  AT_FIT_WIDTH,
  GROUP,
  MEMBER,
  MEMBER_PICTURE,
  NEIGHBOUR,
  OTHER_PNG,
  PICTURE,
  paragraphsOf,
  SHAPE,
  TABLE,
  type TestView,
  testService,
} from "./testing/test-service.ts";

interface Case {
  readonly method: SlidesMethod;
  readonly args: unknown[] | ((prepared: string) => unknown[]);
  /** Prepares the deck. Returns an id for the arguments. */
  readonly prepare?: (view: TestView) => Promise<string | undefined>;
  /** The element whose node must contain `shows` afterwards. Without it, the answer must. */
  readonly on?: string;
  readonly shows?: object;
}

function edit<Method extends SlidesMethod>(
  method: Method,
  args: SlidesArgs<Method> | ((prepared: string) => SlidesArgs<Method>),
  more: Omit<Case, "method" | "args"> = {},
): Case {
  return { method, args, ...more };
}

const FIRST = { slideIndex: 0 };
/** A frame for half the width of the view, so that all lengths in the answer are twice as large. */
const FRAME = { xPx: 330, yPx: 210, wPx: 50, hPx: 20, fitWidthPx: 640 };
const PNG = { base64: OTHER_PNG.toString("base64"), ext: "png" };
const WEB = "https://example.com/a.png";
const CHART = {
  ...FIRST,
  ...FRAME,
  wPx: 300,
  hPx: 150,
  categories: ["x", "y"],
  series: [{ name: "s", values: [1, 3] }],
};
const GRADIENT = { from: "#FF0000", to: "#0000FF" };
const FOOTERS = { footer: "Plan", slideNum: true, date: "2026/3/4" };
const CROP = { l: 0.1, t: 0.2, r: 0.3, b: 0 };

const boxAt = (x: number, y: number) => ({
  x: expect.closeTo(x),
  y: expect.closeTo(y),
  w: expect.closeTo(100),
  h: expect.closeTo(40),
});
const firstRun = (run: object) => ({
  text: { lines: [{ runs: expect.arrayContaining([expect.objectContaining(run)]) }] },
});
const having = (...items: object[]) => expect.arrayContaining(items.map((item) => expect.objectContaining(item)));

/**
 * Edits for a shape on the slide and for one in a group. The node of the latter is relative to the group's corner at
 * 600, 400.
 */
function shapeEdits(shape: typeof SHAPE & { groupId?: string }): Case[] {
  const { sourceId: on, ...page } = shape;
  const several = { ...page, sourceIds: [on] };
  const box = shape.groupId ? boxAt(60, 20) : boxAt(660, 420);
  const { fitWidthPx, ...placed } = { ...FRAME, rotationDeg: 30 };
  const cases: [Case, object][] = [
    [edit("editText", [{ ...shape, paragraphs: paragraphsOf("Typed") }]), firstRun({ text: "Typed" })],
    [edit("setElementFont", [{ ...several, bold: true, fontSizePt: 9 }]), firstRun({ bold: true, fontSizePx: 12 })],
    [
      edit("setElementParagraphFormat", [{ ...several, bullet: "char", bulletChar: "*" }]),
      firstRun({ isBullet: true, text: "*" }),
    ],
    [edit("setTextAnchor", [{ ...shape, anchor: "bottom" }]), { text: { anchor: "bottom" } }],
    [edit("setTextBodyProps", [{ ...shape, props: { wrap: false } }]), { text: { wrap: false } }],
    [edit("editFill", [{ ...shape, fill: { gradient: { ...GRADIENT, angleDeg: 45 } } }]), { fill: { angleDeg: 45 } }],
    [
      edit("editFill", [{ ...shape, fill: { gradient: { ...GRADIENT, radial: true, center: { x: 0.25, y: 1 } } } }]),
      { fill: { path: "circle", center: { x: 0.25, y: 1 } } },
    ],
    [edit("editStroke", [{ ...shape, stroke: { color: "#00FF00", widthPt: 3 } }]), { stroke: { widthPt: 3 } }],
    [
      edit("setEffects", [{ ...shape, effects: { glow: { color: "#FF0000", radius: 9525 } } }]),
      { glow: { blurPx: 1 } },
    ],
    [edit("changeShape", [{ ...shape, prst: "ellipse" }]), { presetGeometry: "ellipse" }],
    [edit("setShapeAdjust", [{ ...shape, adjust: { adj: 40000 } }]), { adjust: { adj: 40000 } }],
    [edit("editTransform", [{ ...shape, ...placed, fitWidthPx }]), { box: { ...box, rotationDeg: 30 } }],
    [edit("batchEditTransform", [{ ...page, fitWidthPx, items: [{ sourceId: on, ...placed }] }]), { box }],
    [edit("flipElements", [{ ...several, axis: "v" }]), { box: { flipV: true, flipH: false } }],
    [
      edit("editImageFill", [{ ...FIRST, targets: [{ sourceId: on, groupId: shape.groupId }], mode: "tile" }]),
      { fill: { kind: "image", mode: "tile" } },
    ],
  ];
  return cases.map(([each, shows]) => ({ ...each, on, shows }));
}

function pictureEdits(picture: typeof PICTURE & { groupId?: string }): Case[] {
  const on = picture.sourceId;
  const boxPx = { x: 330, y: 210, w: 50, h: 20 };
  return [
    edit("editPictureOpacity", [{ ...picture, opacity: 0.4 }], { on, shows: { opacity: 0.4 } }),
    edit("editPictureSrcRect", [{ ...picture, srcRect: CROP, boxPx, fitWidthPx: 640 }], {
      on,
      shows: { srcRect: CROP, box: picture.groupId ? boxAt(60, 20) : boxAt(660, 420) },
    }),
  ];
}

const withChart = async (view: TestView) => (await view.call("addChart", { ...CHART, kind: "barH" }))?.sourceId;
const withLine = async (view: TestView) =>
  (await view.call("addElement", { ...FIRST, ...FRAME, kind: "line" }))?.sourceId;
const withCopiedSlide = async (view: TestView) => String(await view.call("copySlide", 0));
const otherLayout = async (view: TestView) => (await view.call("getLayouts"))?.layouts.at(-1)?.path;

async function withSections(view: TestView) {
  await view.call("addSection", { atSlideIndex: 0, name: "One" });
  return (await view.call("addSection", { atSlideIndex: 1, name: "Two" }))?.at(-1)?.id;
}

async function inMaster(view: TestView) {
  return (await view.call("masterEnter", 1280))?.items[0]?.slide.nodes[0]?.sourceId;
}

const CASES: Case[] = [
  ...[SHAPE, MEMBER].flatMap(shapeEdits),
  ...[PICTURE, MEMBER_PICTURE].flatMap(pictureEdits),
  edit("setLink", [{ ...SHAPE, target: { kind: "slide", slideIndex: 2 } }]),
  edit("reorderElement", [{ ...SHAPE, dir: "front" }]),
  edit("groupElements", [{ ...FIRST, sourceIds: ["e_2", "e_3"] }]),
  edit("ungroupElement", [GROUP]),
  edit("deleteElement", [NEIGHBOUR]),
  edit("addElement", [{ ...FIRST, ...FRAME, kind: "rect", text: "a\nb", stroke: { color: "#000000", widthPt: 1 } }]),
  edit(
    "editConnectorEndpoints",
    (sourceId) => [
      {
        ...FIRST,
        sourceId,
        x1Px: 330,
        y1Px: 10,
        x2Px: 380,
        y2Px: 30,
        fitWidthPx: 640,
        end: { targetId: "e_3", idx: 1 },
      },
    ],
    { prepare: withLine, shows: { nodes: having({ box: expect.objectContaining(boxAt(660, 20)) }) } },
  ),
  edit("applyEditScript", [
    { ...FIRST, ...AT_FIT_WIDTH, boxes: [], edits: [{ kind: "fill", id: "e_2", fill: "#ABCDEF" }] },
  ]),
  edit("applyTxn", [{ ops: [{ op: "deleteElement", target: { slide: 0, el: "e_2" } }] }], {
    shows: { applied: true, records: [{ op: "deleteElement", target: "0/e_2" }] },
  }),

  edit("insertImage", [0, 960], {
    shows: {
      slide: { nodes: having({ name: "photo.png", box: expect.objectContaining({ x: 400, y: 180, w: 480 }) }) },
    },
  }),
  edit("insertImage", [0, 960, "e_3"], {
    shows: { slide: { nodes: having({ name: "photo.png", box: expect.objectContaining({ x: 440, y: 20, w: 120 }) }) } },
  }),
  edit("insertMedia", [0, "video"], {
    shows: { slide: { nodes: having({ type: "picture", box: expect.objectContaining({ x: 256, w: 768 }) }) } },
  }),
  edit("addImageBytes", [{ ...FIRST, ...FRAME, ...PNG }]),
  edit("addInk", [{ ...FIRST, ...FRAME, base64: PNG.base64, payload: "[1]" }], {
    shows: { slide: { nodes: having({ name: "vontra-ink", descr: "[1]" }) } },
  }),
  edit("insertImageUrl", [{ ...FIRST, ...FRAME, wPx: 40, hPx: 60, url: WEB }], {
    shows: { slide: { nodes: having({ srcRect: { l: 0.25, t: 0, r: 0.25, b: 0 } }) } },
  }),
  edit("replacePictureBytes", [{ ...PICTURE, ...PNG }]),
  edit("replacePictureUrl", [{ ...PICTURE, url: WEB }], {
    on: "e_4",
    shows: { srcRect: { l: 0.125, t: 0, r: 0.125 } },
  }),

  edit("addTable", [{ ...FIRST, ...FRAME, rows: 2, cols: 3 }]),
  edit("editTableCell", [{ ...TABLE, row: 1, col: 0, paragraphs: paragraphsOf("Cell") }]),
  edit("setElementFont", [{ ...FIRST, sourceIds: ["e_5"], cells: [{ row: 0, col: 1 }], italic: true }], {
    on: "e_5",
    shows: { cells: [firstRun({ italic: false }), firstRun({ italic: true }), {}, firstRun({ italic: false })] },
  }),
  edit(
    "editTexts",
    [
      {
        ...FIRST,
        texts: [
          { sourceId: "e_5", cell: { row: 0, col: 1 }, paragraphs: paragraphsOf("Cell"), anchor: "bottom" },
          { sourceId: "e_5", cell: { row: 1, col: 1 }, paragraphs: paragraphsOf("Below") },
          { sourceId: "e_7", groupId: "e_6", paragraphs: paragraphsOf("Member"), anchor: "top" },
        ],
      },
    ],
    { on: "e_5", shows: { cells: [{}, { text: { anchor: "bottom" } }, {}, firstRun({ text: "Below" })] } },
  ),
  edit("tableStructure", [{ ...TABLE, kind: "insert-col", index: 0 }], { on: "e_5", shows: { cells: { length: 6 } } }),
  edit("tableMerge", [{ ...TABLE, kind: "merge-down", row: 0, col: 1 }], {
    on: "e_5",
    shows: { cells: { length: 3 } },
  }),
  edit("setTableColWidth", [{ ...TABLE, col: 0, wPx: 40, fitWidthPx: 640 }], {
    on: "e_5",
    shows: { gridX: [0, 80, 230] },
  }),
  edit("setTableRowHeight", [{ ...TABLE, row: 1, hPx: 45, fitWidthPx: 640 }], {
    on: "e_5",
    shows: { gridY: [0, 60, 150] },
  }),
  edit("setTableCellAnchor", [{ ...TABLE, row: 0, col: 1, anchor: "bottom" }]),
  edit("editTableStyle", [{ ...TABLE, styleName: "zebraBlue" }]),
  edit("editTableStyle", [{ ...TABLE, borderPreset: "all", borderColor: "#FF0000", borderWidthPt: 2 }]),
  edit("addChart", [{ ...CHART, kind: "pie", title: "Shares" }]),
  edit("editChart", (sourceId) => [{ ...FIRST, sourceId, kind: "line", title: "Trend" }], {
    prepare: withChart,
    shows: { slide: { nodes: having({ styleInfo: expect.objectContaining({ kind: "line", title: "Trend" }) }) } },
  }),
  edit("editChart", (sourceId) => [{ ...FIRST, sourceId, kind: "bar" }], { prepare: withChart }),

  edit("addSlide", [{ sourceIndex: 1, ...AT_FIT_WIDTH }], { shows: { index: 2, slides: { length: 4 } } }),
  edit("addBlankSlide", [{ sourceIndex: 0, ...AT_FIT_WIDTH }], { shows: { index: 1 } }),
  edit("addSlideWithLayout", (layoutPath) => [{ sourceIndex: 0, layoutPath, ...AT_FIT_WIDTH }], {
    prepare: otherLayout,
  }),
  edit("addSlideLike", [{ slideIndex: 1, title: "Next", text: "One\nTwo", ...AT_FIT_WIDTH }], {
    shows: { index: 1, slides: { length: 4 } },
  }),
  edit("setSlideLayout", (layoutPath) => [{ ...FIRST, layoutPath }], {
    async prepare(view) {
      const { layouts = [] } = (await view.call("getLayouts")) ?? {};
      return layouts.length > 1 ? layouts[1]?.path : "";
    },
  }),
  edit("deleteSlide", [1], { shows: { length: 2 } }),
  edit("moveSlide", [{ fromIndex: 0, toIndex: 2 }]),
  edit("landGeneratedPages", [["New"], 960, "append", undefined, undefined], { shows: { appendedFrom: 3 } }),
  edit("setSlideHidden", [{ ...FIRST, hidden: true }], { shows: { hidden: true } }),
  edit("editBackground", [{ slideIndex: -1, ...AT_FIT_WIDTH, kind: "gradient", ...GRADIENT }], {
    shows: Array(3).fill({ background: { kind: "gradient" } }),
  }),
  edit("editBackground", [{ slideIndex: 1, ...AT_FIT_WIDTH, kind: "image", mode: "tile" }], {
    shows: [{}, { background: { kind: "image", mode: "tile" } }, {}],
  }),
  edit("editBackground", [{ ...FIRST, ...AT_FIT_WIDTH, kind: "hideGraphics", hidden: true }]),
  edit("setTransition", [{ slideIndex: -1, kind: "fade" }]),
  edit("setAnimations", [
    { ...FIRST, items: [{ sourceId: "e_2", effect: "flyIn", trigger: "onClick", durationMs: 500, delayMs: 0 }] },
  ]),
  edit("setHeaderFooter", [{ slideIndices: [0, 1], ...FOOTERS, notOnFirst: true }]),
  edit("setHeaderFooter", [{ slideIndices: [1], footer: "Other", slideNum: false, date: null }], {
    prepare: async (view) => String(await view.call("setHeaderFooter", { slideIndices: [1], ...FOOTERS })),
  }),
  edit("setNotes", [{ ...FIRST, text: "Say hello" }]),
  edit("addComment", [{ ...FIRST, text: "Why?" }], { shows: [{ author: "Quorvel", text: "Why?" }] }),
  edit("deleteComment", (key) => [{ ...FIRST, ...JSON.parse(key) }], {
    prepare: async (view) =>
      JSON.stringify((await view.call("addComment", { ...FIRST, text: "Why?" }))?.[0], ["authorId", "idx"]),
    shows: [],
  }),
  edit("setSlideSize", [{ cx: 9144000, cy: 6858000 }]),
  edit("findReplace", [{ find: "d", replace: "t" }], { shows: { count: 4 } }),
  edit("applyTheme", [{ name: "Sea", colors: { dk1: "#003366", accent1: "#0099CC" }, ...AT_FIT_WIDTH }]),
  edit("addSection", [{ atSlideIndex: 0, name: "One" }], { shows: [{ name: "One", slideIndices: [0, 1, 2] }] }),
  edit("setSections", (id) => [[{ id, name: "All", slideIndices: [0, 1, 2] }]], { prepare: withSections }),
  edit("renameSection", (id) => [{ id, name: "Next" }], { prepare: withSections, shows: [{}, { name: "Next" }] }),
  edit("removeSection", (id) => [{ id }], { prepare: withSections, shows: [{ name: "One" }] }),
  edit("moveSection", (id) => [{ id, dir: "up" }], {
    prepare: withSections,
    shows: { sections: [{ name: "Two", slideIndices: [0, 1] }, {}] },
  }),

  edit("pasteSlide", [{ afterIndex: -1, mode: "theme", ...AT_FIT_WIDTH }], {
    prepare: withCopiedSlide,
    shows: { index: 0 },
  }),
  edit("duplicateElements", [{ ...FIRST, sourceIds: ["e_2"], dxPx: 5, dyPx: 10, fitWidthPx: 640 }], {
    shows: { slide: { nodes: having({ box: expect.objectContaining({ x: 20, y: 40 }) }) } },
  }),
  edit("pasteElements", [{ slideIndex: 1, ...AT_FIT_WIDTH }], {
    prepare: async (view) => String(await view.call("copyElements", { ...FIRST, sourceIds: ["e_4", "e_6"] })),
    shows: { sourceIds: { length: 2 } },
  }),

  edit("masterEditText", (sourceId) => [{ sourceId, paragraphs: paragraphsOf("Typed") }], {
    prepare: inMaster,
    shows: { nodes: [firstRun({ text: "Typed" })] },
  }),
  edit("masterEditTransform", (sourceId) => [{ sourceId, ...FRAME, rotationDeg: 0 }], {
    prepare: inMaster,
    shows: { nodes: [{ box: boxAt(660, 420) }] },
  }),
  edit("masterEditFill", (sourceId) => [{ sourceId, fill: { gradient: GRADIENT } }], { prepare: inMaster }),
  edit("masterEditStroke", (sourceId) => [{ sourceId, stroke: { color: "#FF0000", widthPt: 2 } }], {
    prepare: inMaster,
  }),
  edit("masterDeleteElement", (sourceId) => [{ sourceId }], { prepare: inMaster, shows: { nodes: [] } }),
];

/** Everything that the page can see of the deck, except for ids that are only valid while it is open. */
async function appearance({ call }: TestView) {
  const slides = (await call("getRenderSlides")) ?? [];
  const reads = ["getNotes", "getComments", "getTransition", "getAnimations", "getSlideLinks"] as const;
  const details = await Promise.all(slides.flatMap((_, index) => reads.map((method) => call(method, index))));
  const seen = [slides, details, await call("getSections"), await call("getLayouts")];
  const lasting = (key: string, value: unknown) => {
    if (["id", "sourceId", "durableId", "durableAliases"].includes(key)) return undefined;
    // This value is the default.
    if (key === "cap" && value === "butt") return undefined;
    return typeof value === "number" ? Number(value.toFixed(3)) : value;
  };
  return JSON.parse(JSON.stringify(seen, lasting));
}

test.each(CASES)("$method $on", async ({ method, args, prepare, on, shows }) => {
  const { open } = testService();
  const view = await open();
  const prepared = await prepare?.(view);
  const isMaster = method.startsWith("master");
  if (isMaster) await view.call("masterClose");
  const [before, fileBefore] = [await appearance(view), await view.saved()];
  const id = isMaster ? await inMaster(view) : prepared;

  const given = typeof args === "function" ? args(id ?? "") : args;
  const answer = await view.call(method, ...(given as SlidesArgs<SlidesMethod>));
  expect(answer).toBeTruthy();
  expect(answer).not.toHaveProperty("error");
  if (shows) expect(on ? view.node(on) : answer).toMatchObject(shows);
  if (isMaster) await view.call("masterClose");

  const [after, file] = [await appearance(view), await view.saved()];
  expect(await comparePackages(fileBefore, file)).not.toEqual(NO_DIFFERENCE);
  expect(await newPackageProblems(fileBefore, file)).toEqual([]);
  expect(await appearance(await open(file))).toEqual(after);

  await view.call("undo");
  expect(await appearance(view)).toEqual(before);
  await view.call("redo");
  expect(await appearance(view)).toEqual(after);
});

test("the cases leave out only the methods that move through the history, which have tests of their own", () => {
  const rest = [...methodsWith("mutation")].filter(
    (method) => !hasTrait(method, "platform") && !CASES.some((each) => each.method === method),
  );
  expect(rest.join(" ")).toBe("undo redo beginHistoryBatch endHistoryBatch aiSnapshotRestore masterClose repasteSlide");
});
