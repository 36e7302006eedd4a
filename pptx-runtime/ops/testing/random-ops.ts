/**
 * Creates valid ops for the present content of a deck. The deck may still refuse one, for example if it moves a slide
 * to its own position.
 */
import {
  ANIMATION_EFFECTS,
  ANIMATION_TRIGGERS,
  copyElementData,
  copySlide,
  elementDurableId,
  getSections,
  getSlideComments,
  groupChildDurableIds,
  listMasterParts,
  listSlideLayouts,
  type MergeSlideSource,
  type OpenedPptx,
  parseMasterPart,
  type SlideElement,
  type SlideModel,
  slideDurableId,
  TRANSITION_KINDS,
} from "../../file/index.ts";
import type { OpName, OpRecord } from "../index.ts";
import type { Dice } from "./dice.ts";
import * as any from "./random-values.ts";

/** Another deck, from which slides and elements are inserted. */
export interface Donor {
  readonly opened: OpenedPptx;
  readonly page: MergeSlideSource;
}

interface Scene {
  readonly d: Dice;
  readonly opened: OpenedPptx;
  readonly slide: SlideModel;
  readonly donor: Donor;
}

type Fields = Record<string, unknown>;
type Recipe = (d: Dice, scene: Scene) => Fields;

const SHAPES = "text shape";
const DRAWN = "text shape picture";
const ALL = "text shape connector picture group table chart passthrough";

/**
 * Creates an op for an element of one of the `types`. `also` says whether it can be used for a group's child or a
 * layout's element.
 */
function on(types: string, fields: Recipe, ...also: ("child" | "part")[]): Recipe {
  const fitting = (elements: readonly SlideElement[]) => elements.filter((element) => types.includes(kindOf(element)));
  return (d, scene) => {
    const { opened, slide } = scene;
    const place = d.oneIn(3) ? d.pick(also) : undefined;
    const part = place === "part" && d.pick(listMasterParts(opened.archive).slice(0, 3))?.partPath;
    if (part) {
      const el = ref(d.pick(fitting(parseMasterPart(opened.archive, part)?.elements ?? [])));
      return { target: { part, el }, ...fields(d, scene) };
    }
    const group = place === "child" && d.pick(slide.elements.filter((element) => element.type === "group"));
    const child = group && d.pick(fitting(group.children));
    const el = child ? groupChildDurableIds(group)(child) : ref(d.pick(fitting(slide.elements)));
    return { target: { slide: slideDurableId(slide), el }, ...(child && { group: ref(group) }), ...fields(d, scene) };
  };
}

/** A connector is read as a line only, so it gets no fill, effect or freeform. */
const kindOf = (element: SlideElement) =>
  element.type === "shape" && /^line$|Connector/.test(element.presetGeometry ?? "") ? "connector" : element.type;
const ref = (element: SlideElement | undefined) => element && elementDurableId(element);
const anyRef = ({ d, slide }: Scene, types = ALL) =>
  ref(d.pick(slide.elements.filter((element) => types.includes(kindOf(element)))));
const anyIndex = ({ d, opened }: Scene) => d.below(opened.deck.slides.length);
const anyLayout = ({ d, opened }: Scene) => d.pick(listSlideLayouts(opened.archive))?.path;
const anySection = ({ d, opened }: Scene) => d.pick(getSections(opened))?.id;
const cell = (d: Dice) => ({ row: d.below(2), col: d.below(2) });
const nothing = () => ({});

function anyBundle({ d, opened, donor }: Scene) {
  const source = d.of(opened, donor.opened);
  return copySlide(source, d.below(source.deck.slides.length));
}

function anyCopies({ d, opened, donor }: Scene) {
  const source = d.of(opened, donor.opened);
  const slide = d.pick(source.deck.slides);
  return slide?.elements.filter(() => d.oneIn(3)).map((element) => copyElementData(source, slide, element));
}

const RECIPES: Record<OpName, Recipe> = {
  deleteElement: on(ALL, nothing, "part"),
  setFill: on(SHAPES, (d) => ({ fill: d.of<unknown>(any.color(d), "none", any.gradient(d)) }), "child", "part"),
  setStroke: on(`${DRAWN} connector`, (d) => ({ stroke: d.oneIn(4) ? null : any.stroke(d) }), "child", "part"),
  setText: on(SHAPES, (d) => ({ paragraphs: any.paragraphs(d) }), "child", "part"),
  setFont: on(`${SHAPES} table`, (d) => ({ font: d.some({ ...any.font(d), fontSizePt: 20 }) }), "child"),
  setParagraphFormat: on(
    `${SHAPES} table`,
    (d) => ({ format: d.some({ ...any.paragraphFormat(d), bulletColor: any.color(d), indentDelta: d.of(1, -1) }) }),
    "child",
  ),
  setTransform: on(
    ALL,
    (d) => ({ box: any.box(d), rotDeg: d.of(0, 0, 30, -90), resizeTableGrid: d.oneIn(3) }),
    "child",
    "part",
  ),
  setConnectorEndpoints: on("connector", (d, scene) => ({
    p1: any.box(d),
    p2: any.box(d),
    ...d.some({ start: { targetId: anyRef(scene), idx: d.below(4) }, end: null }),
  })),
  flipElements: (d, scene) => ({ els: d.list(2, () => anyRef(scene)), axis: d.word("h v") }),
  setPictureSrcRect: on("picture", (d) => ({ srcRect: d.of(any.crop(d), null) })),
  setPictureOpacity: on("picture", (d) => ({ opacity: d.of(0.5, 1) })),
  reorderElement: on(ALL, (d) => ({ dir: d.word("front back forward backward") })),
  groupElements: (d, scene) => ({ els: [anyRef(scene), ...d.list(2, () => anyRef(scene))] }),
  ungroupElement: on("group", nothing),
  setCustomGeometry: on(SHAPES, () => ({ customGeometry: any.FREEFORM })),
  setShapeGeometry: on(DRAWN, (d) => ({ prst: d.word("rect ellipse roundRect") }), "child"),
  setShapeAdjust: on(DRAWN, () => ({ adjust: { adj: 25000 } }), "child"),
  setTextAnchor: on(SHAPES, (d) => ({ anchor: any.anchor(d) })),
  setTextBodyProps: on(SHAPES, (d) => ({
    props: d.some({
      vert: d.word("horz eaVert vert270"),
      autofit: d.word("none shrink resize"),
      insets: d.some({ l: 0, t: 20000 }),
      wrap: any.flag(d),
    }),
  })),
  setEffects: on(DRAWN, (d) => ({
    effects: d.some({
      shadow: d.of({ color: "#00000080", blurRad: 50800, dist: 38100, dirDeg: 45, inner: any.flag(d) }, null),
      glow: d.of({ color: any.color(d), radius: 63500 }, null),
      reflection: d.of({ blurRad: 6350, startA: 0.5, endPos: 0.35, dist: 0 }, null),
      softEdge: d.of(63500, null),
    }),
  })),
  setLink: on(ALL, (d) => ({ link: any.link(d) })),
  setImageFill: on(SHAPES, (d) => ({ source: any.image(d), tile: any.flag(d) }), "child"),
  setImageFillBatch: (d, scene) => ({
    targets: d.list(2, () => ({ sourceId: anyRef(scene, SHAPES) })),
    source: any.image(d),
  }),
  addElement: (d) => ({
    ...d.of<Fields>(
      { kind: d.word("textbox rect roundRect line") },
      { kind: d.word("textbox ellipse"), bodyPr: d.some({ anchor: "b", wrap: "none", autofit: "shrink" }) },
      { kind: "freeform", customGeometry: any.FREEFORM },
    ),
    offset: any.box(d),
    ...d.some({ paragraphs: any.paragraphs(d), fill: any.color(d), stroke: any.stroke(d) }),
  }),
  addPicture: (d) => ({ ...any.image(d), offset: any.box(d), ...d.some({ name: any.text(d), srcRect: any.crop(d) }) }),
  addMedia: (d) => ({
    ...d.of({ kind: "audio", ext: "mp3" }, { kind: "video", ext: "mp4" }),
    bytes: new Uint8Array([1, d.below(3)]),
    offset: any.box(d),
    name: any.text(d),
  }),
  replacePicture: on("picture", (d) => ({ ...any.image(d), keepSrcRect: any.flag(d) })),
  addTable: (d) => ({
    rows: 2,
    cols: 2,
    offset: any.box(d),
    ...d.of({}, { cells: [0, 1].map(() => [any.paragraphs(d), any.paragraphs(d)]) }),
    ...any.tableLook(d),
  }),
  addChart: (d) => ({
    kind: any.chartKind(d),
    offset: any.box(d),
    ...any.chartData(d),
    ...d.some(any.chartOptions(d)),
  }),
  pasteElements: (_, scene) => ({ items: anyCopies(scene), dx: 100000, dy: 0 }),
  setTableCell: on("table", (d) => ({ ...cell(d), paragraphs: any.paragraphs(d) })),
  tableMerge: on("table", (d) => ({ ...cell(d), kind: d.word("merge-right merge-down split") })),
  tableStructure: on("table", (d) => ({
    kind: d.word("insert-row delete-row insert-col delete-col"),
    index: d.below(2),
    before: any.flag(d),
  })),
  setTableRowHeight: on("table", (d) => ({ row: d.below(2), hEmu: any.length(d) })),
  setTableCellAnchor: on("table", (d) => ({ ...cell(d), anchor: any.anchor(d) })),
  setTableColWidth: on("table", (d) => ({ col: d.below(2), wEmu: any.length(d) })),
  setTableStyle: on("table", (d) => {
    const border = { borderPreset: d.word("all outer none"), borderColor: any.color(d) };
    const edit = d.some({ shadingColor: any.color(d), textColor: any.color(d), bold: any.flag(d), ...border });
    return { ...d.of(any.tableLook(d), { edit }, { edit: { ...edit, cells: [cell(d)] } }) };
  }),
  setChartText: on(
    "chart",
    (d) => {
      const place = d.of<Fields>(
        { field: "title" },
        { field: "seriesName", seriesIndex: 0 },
        { field: "category", seriesIndex: 0, pointIndex: 0 },
      );
      return { edits: [{ ...place, replace: any.text(d) }] };
    },
    "child",
  ),
  setChart: on("chart", (d) => ({
    patch: {
      ...d.of<Fields>({}, any.chartData(d)),
      ...d.some({ ...any.chartOptions(d), kind: any.chartKind(d), valAxisTitle: any.text(d), switchRowCol: true }),
    },
  })),
  installTemplateLayout: (_, scene) => ({ bundle: anyBundle(scene) }),
  createTemplateFamily: (d) => {
    const slots = ["title", d.word("body obj pic chart tbl ftr sldNum dt")].map((type, idx) => ({
      name: any.text(d),
      type,
      idx: String(idx),
      offset: any.box(d),
    }));
    const elements = [{ kind: "rect", offset: any.box(d), fillColor: any.color(d) }];
    return { family: { name: any.text(d), theme: any.theme(d), elements, layouts: [{ name: any.text(d), slots }] } };
  },
  deleteSlide: nothing,
  duplicateSlide: (d) => ({ clearText: d.oneIn(3) }),
  addBlankSlide: (d) => d.some({ headerFooter: { footer: any.text(d), slideNum: any.flag(d), date: any.text(d) } }),
  addSlideWithLayout: (_, scene) => ({ layoutPath: anyLayout(scene) }),
  pasteSlide: (d, scene) => ({ afterIndex: anyIndex(scene), bundle: anyBundle(scene), mode: d.word("source theme") }),
  insertSlidePptx: (d, scene) => ({ source: scene.donor.page, at: anyIndex(scene), replace: d.oneIn(4) }),
  moveSlide: (_, scene) => ({ to: anyIndex(scene) }),
  setSlideLayout: (d, scene) => ({ layoutPath: d.oneIn(3) ? null : anyLayout(scene) }),
  setSlideSize: (d) => ({ cx: d.of(9144000, 12192000), cy: d.of(6858000, 5143500) }),
  setBackground: (d) =>
    d.of<Fields>(
      { kind: "solid", color: any.color(d) },
      { kind: "gradient", from: any.color(d), to: any.color(d), radial: any.flag(d), angleDeg: d.of(45, 270) },
      { kind: "image", source: any.image(d), tile: any.flag(d) },
      { kind: "graphics", hidden: any.flag(d) },
      { kind: "reset" },
    ),
  setHidden: (d) => ({ hidden: any.flag(d) }),
  setTransition: (d) => ({ kind: d.pick(TRANSITION_KINDS) }),
  setAdvanceTime: (d) => ({ ms: d.of(3000, null) }),
  setAnimations: (d, scene) => ({
    items: d.list(3, () => ({
      sourceId: anyRef(scene),
      effect: d.pick(ANIMATION_EFFECTS),
      trigger: d.pick(ANIMATION_TRIGGERS),
      durationMs: 500,
      delayMs: d.of(0, 250),
      paragraph: d.of(null, null, 0),
    })),
  }),
  findReplace: (d) => ({ find: d.word("e & 报告 Hello"), replace: d.of("", any.text(d)), firstOnly: any.flag(d) }),
  setSections: (d, { opened }) => {
    const all = [...opened.deck.slides.keys()];
    const cut = d.below(all.length);
    return {
      sections: [all.slice(0, cut), all.slice(cut)].map((slideIndices) => ({ name: any.text(d), slideIndices })),
    };
  },
  addSection: (d, scene) => ({ atSlideIndex: anyIndex(scene), name: any.text(d) }),
  renameSection: (d, scene) => ({ id: anySection(scene), name: any.text(d) }),
  removeSection: (_, scene) => ({ id: anySection(scene) }),
  moveSection: (d, scene) => ({ id: anySection(scene), dir: d.word("up down") }),
  setNotes: (d) => ({ text: d.list(2, () => any.text(d)).join("\n") }),
  addComment: (d) => ({ text: any.text(d), author: any.text(d) }),
  deleteComment: (d, { opened, slide }) => {
    const comment = d.pick(getSlideComments(opened.archive, slide.path));
    return { authorId: comment?.authorId, idx: comment?.idx };
  },
  applyTheme: any.theme,
};

export function randomOp(name: OpName, scene: Scene): OpRecord {
  return { op: name, target: { slide: slideDurableId(scene.slide) }, ...RECIPES[name](scene.d, scene) };
}
