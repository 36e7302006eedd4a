import { describe, expect, test } from "vitest";
import type {
  GlyphRun,
  PictureRenderNode,
  RenderFill,
  RenderNode,
  RenderSlide,
  ShapeRenderNode,
  TableRenderNode,
  TextLayout,
} from "../render/index.ts";
import { nodePlatform, nodeScratch } from "../testing/draw/node-canvas.ts";
import {
  type Bitmap,
  collectSlideImageUrls,
  expandGradientStops,
  type PaintOptions,
  paintHitArea,
  paintSlide,
  toCanvasColor,
} from "./index.ts";

const [RED, GREEN, BLUE, WHITE, BLACK] = ["#ff0000", "#00ff00", "#0000ff", "#ffffff", "#000000"];
const solid = (color: string): RenderFill => ({ kind: "solid", color });
const image = (dataUrl: string) => ({ kind: "image", mode: "stretch", dataUrl }) as const;
const box = { x: 20, y: 10, w: 60, h: 40, rotationDeg: 0, flipH: false, flipV: false, centerX: 50, centerY: 30 };
const base = { id: "r_a", sourceId: "a", box };
const shape = (more: Partial<ShapeRenderNode> = {}): ShapeRenderNode => ({
  ...base,
  type: "shape",
  fill: solid(RED),
  ...more,
});
const picture = (more: Partial<PictureRenderNode> = {}): PictureRenderNode => ({
  ...base,
  type: "picture",
  dataUrl: "flag",
  ...more,
});
const shadow = { color: BLUE, blurPx: 0, offsetX: 8, offsetY: 0, distPx: 8, dirDeg: 0 };
const plainShadow = { color: BLUE, blurPx: 0, offsetY: 0 };
const stroke = { color: BLACK, widthPx: 12, widthPt: 9 };
const sheer = { color: "#00000080", widthPx: 4, widthPt: 3 };

function slideOf(...nodes: RenderNode[]): RenderSlide {
  return { widthPx: 120, heightPx: 100, scale: 1, background: { kind: "none" }, nodes };
}

/** A picture of 20 by 10 pixels, whose left half is green and whose right half is blue. */
function flag(): Bitmap {
  const { canvas, ctx } = nodeScratch(20, 10);
  for (const [index, color] of [GREEN, BLUE].entries()) {
    ctx.fillStyle = color;
    ctx.fillRect(10 * index, 0, 10, 10);
  }
  return canvas;
}

/**
 * Paints at twice the size, since effects are calculated in device pixels. Returns a function for the colour at a point
 * of the slide.
 */
function painted(node: RenderNode, options?: PaintOptions) {
  const { ctx } = nodeScratch(240, 200);
  ctx.scale(2, 2);
  paintSlide({ ctx, platform: nodePlatform, images: new Map([["flag", flag()]]) }, slideOf(node), options);
  return (x: number, y: number) =>
    `#${Buffer.from(ctx.getImageData(2 * x, 2 * y, 1, 1).data.subarray(0, 3)).toString("hex")}`;
}

/** Text with a paragraph for each colour. Only the paragraphs' highlights are visible, so that no font is needed. */
function marked(...colors: string[]): TextLayout {
  const run = { text: " ", x: 0, widthPx: 20, fontFamily: "Arial", fontSizePx: 10, color: BLACK, ascentPx: 8 };
  const lines = colors.map((highlight, index) => {
    const runs: GlyphRun[] = [
      { ...run, highlight, baselineY: 15 * index + 10, bold: false, italic: false, underline: false },
    ];
    return { runs, top: 15 * index, height: 15, paraStart: true };
  });
  const insets = { l: 0, t: 0, r: 0, b: 0 };
  return { lines, insets, anchor: "top", fontScale: 1, contentHeight: 30, wrap: true, autofit: "none" };
}

/** Text with a picture bullet, whose baseline is at y = 20. */
function bulleted(dataUrl: string, texture?: RenderFill): TextLayout {
  const text = marked(BLACK);
  const [line] = text.lines;
  const run: GlyphRun = { ...line!.runs[0]!, text: "•", highlight: undefined, fontSizePx: 20, baselineY: 20, dataUrl };
  return { ...text, lines: [{ ...line!, runs: [texture ? { ...run, texture } : run] }] };
}

const cell = (col: number) => ({ x: 30 * col, y: 0, w: 30, h: 40, row: 0, col, fill: solid(RED), text: marked(GREEN) });
const table: TableRenderNode = {
  ...base,
  type: "table",
  cells: [cell(0), cell(1)],
  gridX: [0, 30, 60],
  gridY: [0, 40],
};

const stacked = (...children: RenderNode[]): RenderNode => {
  return { ...base, box: { ...box, x: 0, y: 0 }, type: "group", children };
};

const noMarks = { gridLines: [], axisLines: [], labels: [], bars: [], polylines: [], markers: [], swatches: [] };
const emptyChart = { ...base, ...noMarks, type: "chart" } as const;

describe("what is painted where", () => {
  const [half, stops] = [0.5, [RED, BLUE]];
  const halves: RenderFill = {
    kind: "gradient",
    angleDeg: 0,
    stops: stops.flatMap((color, at) => [
      { pos: at * half, color },
      { pos: (at + 1) * half, color },
    ]),
  };
  const tile = { scaleX: 1.25, scaleY: 1, txPx: 0, tyPx: 0, algn: "r" };
  const arrow = { points: [0, 20, 60, 20], tailEnd: { type: "triangle", widthPx: 36, lengthPx: 20 } } as const;
  // biome-ignore format: a case a line
  test.each<[string, RenderNode, [x: number, y: number, color: string][]]>([
    ["a shadow falls one way however the shape is turned", shape({ shadow, box: { ...box, rotationDeg: 180 } }), [[86, 30, BLUE], [16, 30, WHITE], [50, 30, RED]]],
    ["an inner shadow stays inside", shape({ shadow: { ...shadow, inner: true } }), [[76, 30, BLUE], [84, 30, WHITE], [24, 30, RED]]],
    ["a picture casts a shadow", picture({ shadow }), [[86, 30, BLUE], [30, 30, GREEN]]],
    ["a reflection starts past its gap and fades", shape({ reflection: { blurPx: 0, startAlpha: 1, endPos: 0.5, distPx: 4 } }), [[50, 52, WHITE], [50, 64, "#ff8"], [50, 76, WHITE]]],
    ["a double line has a gap that shows the fill", shape({ stroke: { ...stroke, compound: "dbl" } }), [[15, 30, BLACK], [21, 30, RED], [24, 30, BLACK]]],
    ["a thick and a thin line part inside", shape({ stroke: { ...stroke, compound: "thickThin" } }), [[17, 30, BLACK], [22, 30, RED], [25, 30, BLACK]]],
    ["a pattern has its bits", shape({ fill: { kind: "pattern", preset: "lgCheck", fg: RED, bg: BLUE, cellPx: 8 } }), [[21, 11, RED], [25, 11, BLUE], [25, 15, RED]]],
    ["tiles line up with their anchor", shape({ fill: { ...image("flag"), mode: "tile", tile } }), [[24, 30, BLUE], [36, 30, GREEN], [75, 30, BLUE]]],
    ["piled copies keep their proportions", shape({ fill: { ...image("flag"), pile: { h: 20, algn: "tr" } } }), [[35, 45, BLUE], [45, 45, GREEN], [75, 15, BLUE]]],
    ["a filling picture is cropped too", shape({ fill: { ...image("flag"), srcRect: { l: 0.5, t: 0, r: 0, b: 0 } } }), [[30, 30, BLUE]]],
    ["a picture that stays upright fills the room of its turned shape", shape({ box: { ...box, rotationDeg: 90 }, fill: { ...image("flag"), rotationDeg: -90 } }), [[32, 50, GREEN], [32, 2, GREEN], [68, 10, BLUE], [68, 58, BLUE]]],
    ["a line's gradient runs from edge to edge", shape({ fill: solid(WHITE), stroke: { ...stroke, gradient: { angleDeg: 0, stops: [{ pos: 0, color: RED }, { pos: 0.01, color: GREEN }, { pos: 0.99, color: GREEN }, { pos: 1, color: BLUE }] } } }), [[18, 30, RED], [50, 10, GREEN], [82, 30, BLUE]]],
    ["a line along cells is painted in one go", { ...table, cells: [0, 1].map((col) => ({ ...cell(col), text: undefined, borders: { b: sheer } })) }, [[50, 49, "#7f0000"], [40, 49, "#7f0000"]]],
    ["the edge between two cells is painted once", { ...table, cells: [0, 1].map((col) => ({ ...cell(col), text: undefined, borders: { [col ? "l" : "r"]: sheer } })) }, [[50, 30, "#7f0000"]]],
    ["lines cross a cell", { ...table, cells: [{ ...cell(0), text: undefined, diagonals: { down: { ...stroke, widthPx: 4 } } }] }, [[24, 15, BLACK], [46, 45, BLACK], [46, 15, RED]]],
    ["a crop stretches what is left", picture({ srcRect: { l: 0.5, t: 0, r: 0, b: 0 } }), [[30, 30, BLUE]]],
    ["a negative crop leaves room", picture({ srcRect: { l: -0.25, t: 0, r: 0, b: 0 } }), [[30, 30, WHITE], [34, 30, GREEN]]],
    ["a colour change spares other colours", picture({ clrChange: { from: "#03FD00", to: "#FFFFFF00" } }), [[30, 30, WHITE], [70, 30, BLUE]]],
    ["no contrast is grey", picture({ lum: { bright: 0, contrast: -1 } }), [[30, 30, "#808080"]]],
    ["a washed-out picture is pale", picture({ lum: { bright: 0.7, contrast: -0.7 } }), [[30, 30, "#cdff"], [70, 30, "#cdcdff"]]],
    ["full brightness is white", picture({ lum: { bright: 1, contrast: 0 } }), [[30, 30, WHITE], [70, 30, WHITE]]],
    ["full darkness is black, whatever the contrast", picture({ lum: { bright: -1, contrast: 1 } }), [[30, 30, BLACK], [70, 30, BLACK]]],
    ["black and white part at a quarter", picture({ duotone: [BLACK, WHITE], lum: { bright: 0.5, contrast: 1 } }), [[30, 30, WHITE], [70, 30, BLACK]]],
    ["nothing shines through what an overlay has filled", stacked(shape({ fill: solid(BLACK) }), shape({ fill: solid("#FF000080"), fillOverlay: solid("#FFFF00") })), [[50, 30, "#ff7"]]],
    ["a duotone goes by luma", picture({ duotone: [BLACK, RED] }), [[30, 30, "#960000"], [70, 30, "#1d0000"]]],
    ["soft edges fade to nothing", picture({ softEdgePx: 6 }), [[20, 30, "#f"], [36, 30, GREEN]]],
    ["so do those of a shape", shape({ softEdgePx: 6 }), [[20, 30, "#fff"], [50, 30, RED]]],
    ["a line does not blunt its arrow", shape({ line: { ...arrow, points: [...arrow.points] }, stroke }), [[78, 25, WHITE], [62, 18, BLACK], [76, 30, BLACK]]],
    ["a diamond lies around the end of its line", shape({ line: { points: [0, 20, 40, 20], tailEnd: { type: "diamond", widthPx: 20, lengthPx: 20 } }, stroke: { ...stroke, widthPx: 2 } }), [[66, 30, BLACK], [52, 36, WHITE]]],
    ["an open outline has its arrow", shape({ fill: { kind: "none" }, pathData: "M 0 20 L 60 20", tailEnd: arrow.tailEnd, stroke }), [[78, 25, WHITE], [62, 18, BLACK], [76, 30, BLACK]]],
    ["a bullet shows its picture on the baseline", shape({ text: bulleted("flag") }), [[25, 25, GREEN], [35, 25, BLUE], [25, 15, RED], [25, 32, RED]]],
    ["text is turned against its shape", shape({ text: { ...marked(GREEN), turned: { x: 60, y: 40, w: 60, h: 40, rotationDeg: 180 } } }), [[75, 45, GREEN], [25, 15, RED]]],
    ["text is not mirrored with its shape", shape({ text: marked(GREEN), box: { ...box, flipH: true } }), [[25, 15, GREEN], [75, 15, RED]]],
    ["a chart's ground runs across its own box", { ...emptyChart, bgFill: halves }, [[45, 30, RED], [55, 30, BLUE]]],
    ["so does a picture's ground", picture({ dataUrl: "pending", fill: halves }), [[45, 30, RED], [55, 30, BLUE]]],
    ["a bar has its gradient to itself", { ...emptyChart, bars: [{ x: 30, y: 10, w: 20, h: 20, color: BLACK, fill: halves }] }, [[55, 25, RED], [65, 25, BLUE], [45, 25, WHITE]]],
    ["so does a slice", { ...emptyChart, wedges: [{ cx: 30, cy: 20, outerR: 20, innerR: 0, startDeg: -90, sweepDeg: 90, color: BLACK, fill: halves }] }, [[53, 25, RED], [64, 25, BLUE], [45, 25, WHITE]]],
    ["a bar stands before the outline of another", { ...emptyChart, bars: [{ x: 0, y: 0, w: 30, h: 40, color: RED, outline: { color: BLUE, widthPx: 4 } }, { x: 20, y: 10, w: 30, h: 20, color: GREEN }] }, [[50, 14, BLUE], [50, 30, GREEN]]],
    ["an area lies behind the bars, a line before them", { ...emptyChart, bars: [{ x: 0, y: 0, w: 20, h: 40, color: RED }], polylines: [{ points: [0, 30, 60, 30], color: BLACK, widthPx: 4 }, { points: [0, 0, 60, 0, 60, 40, 0, 40], color: BLUE, widthPx: 1, closed: true, fill: BLUE, behind: true }] }, [[30, 20, RED], [60, 20, BLUE], [30, 40, BLACK]]],
  ])("%s", (_, node, probes) => {
    const at = painted(node);
    expect(probes.map(([x, y, color]) => at(x, y).slice(0, color.length))).toEqual(probes.map(([, , color]) => color));
  });

  test("the text being edited and hidden paragraphs are left out, and nothing else", () => {
    const text = shape({ text: marked(GREEN, BLUE) });
    const group = { ...stacked(text), sourceId: "g" };
    const edited = painted(group, { editedText: { sourceId: "a" } });
    const halfShown = painted(text, { showsParagraph: (_, index) => index === 1 });
    const cells = painted(table, { editedText: { sourceId: "a", row: 0, col: 1 } });
    expect([edited(25, 15), edited(25, 30)]).toEqual([RED, RED]);
    expect([halfShown(25, 15), halfShown(25, 30)]).toEqual([RED, BLUE]);
    expect([cells(25, 15), cells(55, 15)]).toEqual([GREEN, RED]);
  });
});

test.each<[string, ShapeRenderNode, boolean[]]>([
  ["an ellipse", shape({ presetGeometry: "ellipse" }), [true, false, true]],
  ["a hollow frame", shape({ fill: { kind: "none" }, stroke: { ...stroke, widthPx: 1 } }), [false, true, true]],
  ["a text box", shape({ fill: { kind: "none" }, stroke, txBox: true }), [true, true, true]],
])("%s is held at its middle, corner and edge", (_, node, held) => {
  const { ctx } = nodeScratch(60, 40);
  paintHitArea({ ctx, platform: nodePlatform, images: new Map() }, node, RED, 6);
  const isHeld = (x: number, y: number) => ctx.getImageData(x, y, 1, 1).data[3] === 255;
  expect([isHeld(30, 20), isHeld(1, 1), isHeld(1, 20)]).toEqual(held);
});

test("an underline can have a colour of its own", () => {
  const run = { text: "H", x: 0, widthPx: 30, fontFamily: "Arial", fontSizePx: 40, color: BLACK, ascentPx: 30 };
  const runs = [{ ...run, baselineY: 30, bold: false, italic: false, underline: true, underlineColor: GREEN }];
  const at = painted(shape({ text: { ...marked(), lines: [{ runs, top: 0, height: 40, paraStart: true }] } }));
  const column = Array.from({ length: 60 }, (_, y) => at(35, y));
  expect(column).toContain(GREEN);
});

describe("lettering that is bent to a figure", () => {
  const lettered = (preset: string, look?: Partial<GlyphRun>) => {
    const run = { text: "H", x: 0, widthPx: 8, fontFamily: "Arial", fontSizePx: 10, color: BLACK, ascentPx: 8 };
    const runs = [{ ...run, baselineY: 10, bold: true, italic: false, underline: false, ...look }];
    const lines = [{ runs, top: 0, height: 15, paraStart: true }];
    return painted(shape({ text: { ...marked(), lines, warp: { preset } } }));
  };

  test.each([
    ["textPlain", 30, 47],
    ["textCascadeUp", 30, 42],
    ["textRingInside", 33, 20],
    ["textArchUpPour", 30, 22],
  ])("%s carries its first stem to %i, %i", (preset, x, y) => {
    expect([lettered(preset)(x, y), lettered("textUnknown")(x, y)]).toEqual([BLACK, RED]);
  });

  test("shows the picture that fills it", () => {
    const at = lettered("textPlain", { texture: image("flag") });
    expect([at(30, 17), at(70, 47), at(50, 17)]).toEqual([GREEN, BLUE, RED]);
  });

  // The points are inside the left stem, and to the right of the box.
  test.each([
    ["casts its shadow beyond the figure", { ...plainShadow, offsetX: 8 }, BLUE],
    ["keeps an inner shadow within its letters", { ...plainShadow, offsetX: 4, inner: true }, WHITE],
  ] as const)("%s", (_, cast, beyond) => {
    const at = lettered("textPlain", { shadow: cast });
    const row = Array.from({ length: 100 }, (_, x) => at(x, 47));
    expect([row.includes(BLUE), row[33], row[82]]).toEqual([true, BLACK, beyond]);
  });
});

test("every picture that a slide can show is collected", () => {
  const children: RenderNode[] = [
    shape({ fill: image("1"), fillOverlay: image("2") }),
    picture({ fill: image("3"), dataUrl: "4" }),
    { ...table, bgFill: image("5"), cells: [{ ...cell(0), fill: image("6") }] },
    shape({ text: bulleted("a", image("9")) }),
    { ...table, cells: [{ ...cell(0), text: bulleted("b") }] },
    { ...emptyChart, bgFill: image("7"), plotRect: { ...box, fill: image("8") } },
    { ...emptyChart, bars: [{ ...box, color: RED, fill: image("c") }], over: [picture({ dataUrl: "d" })] },
  ];
  const slide = { ...slideOf({ ...base, type: "group", children }), background: image("0") };
  expect([...collectSlideImageUrls([slide])].join("")).toBe("0123456a9b78cd");
  const tile = { scaleX: 1, scaleY: 1, txPx: 0, tyPx: 0, algn: "tl" } as const;
  const tiled = slideOf(picture({ fill: { ...image("e"), tile }, dataUrl: "f" }));
  expect([...collectSlideImageUrls([slide, tiled], { onlyRepeated: true })]).toEqual(["e"]);
});

test("colours take the canvas's notation", () => {
  const colors = ["none", "#FF000080", "rgb(1,2,3)", "336699"];
  expect(colors.map(toCanvasColor)).toEqual(["transparent", "rgba(255,0,0,0.502)", "rgb(1,2,3)", "#336699"]);
});

test("gradients blend in linear light, and an unseen stop takes its neighbours' hue", () => {
  const middle = (...colors: string[]) =>
    expandGradientStops(colors.map((color, index) => ({ color, pos: 1 - index / (colors.length - 1) }))).find(
      ({ pos }) => pos === 0.5,
    )?.color;
  expect(middle(RED, BLUE)).toBe("rgb(188,0,188)");
  expect(middle(RED, "#00000000", BLUE)).toBe("rgba(188,0,188,0)");
});
