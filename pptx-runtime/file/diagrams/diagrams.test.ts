import { describe, expect, it } from "vitest";
import { parseTheme } from "../../../ooxml/drawing/portable.ts";
import { parseXml } from "../../../ooxml/index.ts";
import { THEME_COLORS, themeXml } from "../../testing/index.ts";
import type { ShapeElement } from "../model/index.ts";
import {
  diagramGround,
  diagramTextColors,
  findDescendantPic,
  layoutDiagramFallback,
  parseDiagramDrawing,
} from "./index.ts";

const ctx = { theme: parseTheme(themeXml()) };
const [WIDTH, HEIGHT] = [6_000_000, 3_000_000];
const body = (text: string) => `<a:p><a:r><a:t>${text}</a:t></a:r></a:p>`;
const rgb = (color: string) => `<a:srgbClr val="${color}"/>`;
const textOf = (shape: ShapeElement) =>
  shape.text?.paragraphs.flatMap(({ runs }) => runs.map((run) => run.text)).join("|");
const boxOf = (shapes: ShapeElement[], text: string) =>
  shapes.find((shape) => textOf(shape) === text)!.transform.offset;

/** Builds a data part. Links are "parent>child", or the name of a root. A name with "@" is an assistant. */
function dataXml(links: string, morePoints = ""): string {
  const pairs = links.split(" ").map((link) => (link.includes(">") ? link.split(">") : ["doc", link]));
  const points = [...new Set(pairs.map(([, child]) => child!))].map(
    (id) => `<dgm:pt modelId="${id}"${id.startsWith("@") ? ' type="asst"' : ""}><dgm:t>${body(id)}</dgm:t></dgm:pt>`,
  );
  const connections = pairs.map(([from, to], order) => `<dgm:cxn srcId="${from}" destId="${to}" srcOrd="${order}"/>`);
  return (
    `<dgm:dataModel><dgm:ptLst><dgm:pt modelId="doc" type="doc"/>${points.join("")}${morePoints}</dgm:ptLst>` +
    `<dgm:cxnLst>${connections.reverse().join("")}</dgm:cxnLst></dgm:dataModel>`
  );
}

const layout = (links: string, id?: string, morePoints?: string, colors?: string) =>
  layoutDiagramFallback(dataXml(links, morePoints), ctx, WIDTH, HEIGHT, id, colors);

describe("parseDiagramDrawing", () => {
  const drawing = (shape: string) =>
    `<dsp:drawing><dsp:spTree><dsp:sp modelId="p">${shape}</dsp:sp></dsp:spTree></dsp:drawing>`;
  const frame = (name: string, size: number) =>
    `<${name} rot="5400000"><a:off x="0" y="0"/><a:ext cx="${size}" cy="${size}"/></${name}>`;

  it("a text with its own frame becomes a separate box, in the colour of its style label", () => {
    const colors = diagramTextColors(
      dataXml("a", '<dgm:pt modelId="p" type="pres"><dgm:prSet presStyleLbl="node1"/></dgm:pt>'),
      `<dgm:colorsDef><dgm:styleLbl name="node1"><dgm:txFillClrLst>${rgb("abcdef")}</dgm:txFillClrLst></dgm:styleLbl></dgm:colorsDef>`,
      ctx,
    );
    const shape = `<dsp:spPr>${frame("a:xfrm", 100)}<a:prstGeom prst="ellipse"/></dsp:spPr><dsp:txBody>${body("Hi")}</dsp:txBody>${frame("dsp:txXfrm", 50)}`;
    const [outline, label] = parseDiagramDrawing(drawing(shape), ctx, colors);
    expect(outline).toMatchObject({ presetGeometry: "ellipse", anchor: { spIndex: -1 } });
    expect(outline).not.toHaveProperty("text");
    expect(label).toMatchObject({
      transform: { rot: 10800000, offset: { cx: 50 } },
      fill: { type: "none" },
      text: { paragraphs: [{ runs: [{ text: "Hi", color: "#ABCDEF" }] }] },
    });
  });

  it("keeps the outline of a connector drawn as custom geometry", () => {
    const path = '<a:path><a:moveTo><a:pt x="0" y="0"/></a:moveTo><a:lnTo><a:pt x="9" y="9"/></a:lnTo></a:path>';
    const shape = `<dsp:spPr>${frame("a:xfrm", 9)}<a:custGeom><a:pathLst>${path}</a:pathLst></a:custGeom></dsp:spPr>`;
    expect(parseDiagramDrawing(drawing(shape), ctx)[0]).toHaveProperty("customGeometry");
    expect(parseDiagramDrawing("<dsp:drawing>", ctx)).toEqual([]);
  });
});

it("the frame has the fill and the outline of the diagram's data", () => {
  const ground = (more: string) =>
    diagramGround(`${dataXml("a").replace("</dgm:dataModel>", more)}</dgm:dataModel>`, { cx: 9, cy: 5 }, ctx);
  const fill = `<a:solidFill>${rgb("FFF2CC")}</a:solidFill>`;
  expect(ground(`<dgm:bg>${fill}</dgm:bg><dgm:whole><a:ln w="12700">${fill}</a:ln></dgm:whole>`)).toMatchObject({
    transform: { offset: { x: 0, y: 0, cx: 9, cy: 5 } },
    fill: { type: "solid", color: "#FFF2CC" },
    stroke: { fill: { color: "#FFF2CC" }, width: 12_700 },
  });
  expect(ground("<dgm:bg/><dgm:whole/>")).toBeUndefined();
});

describe("layoutDiagramFallback", () => {
  // Three roots, the first with two children.
  it.each<[string | undefined, number, string]>([
    [undefined, 3, "rect"],
    ["cycle3", 3, "roundRect"],
    ["cycle4", 10, "donut"],
    ["arrow5", 3, "downArrow"],
    ["hProcess3#1", 4, "rightArrow"],
    ["hProcess3x", 9, "rightArrow"],
    ["hList1", 6, "rect"],
    ["hList3", 4, "rect"],
    ["pList2", 7, "roundRect"],
    ["list1", 7, "roundRect"],
    ["vList5", 4, "roundRect"],
    ["vList2", 3, "roundRect"],
    ["vProcess5", 5, "downArrow"],
    ["matrix1", 3, "roundRect"],
    ["bList2", 9, "ellipse"],
    ["lProcess1", 7, "ellipse"],
    ["equation1", 5, "mathEqual"],
    ["process4", 6, "downArrowCallout"],
    ["vList6", 6, "rightArrow"],
    ["pyramid1", 4, "trapezoid"],
    ["pyramid2", 4, "triangle"],
    ["PictureStrips", 3, "rect"],
    ["chevron2", 9, "chevron"],
    ["chevron1", 5, "chevron"],
    ["cycle2", 3, "roundRect"],
    ["radial1", 3, "ellipse"],
    ["radial2", 8, "ellipse"],
    ["arrow2", 7, "swooshArrow"],
    ["NameAndTitleOrgChart", 10, "rect"],
    ["hierarchy2", 5, "roundRect"],
  ])("lays out %s", (id, count, preset) => {
    const links = "a b c a>x a>y";
    const shapes = layout(links, id);
    expect(shapes).toHaveLength(count);
    expect(shapes.map((shape) => shape.presetGeometry)).toContain(preset);
    expect(shapes.map(textOf).join()).toContain("a");
    expect(JSON.stringify(layoutDiagramFallback(dataXml(links), ctx, 0, 0, id))).not.toMatch(/NaN|null/);
  });

  it("texts beside an arrow can be read on dark pages", () => {
    const dark = { theme: { ...ctx.theme, clrMap: { bg1: "dk1", tx1: "lt1" } } };
    const shapes = layoutDiagramFallback(dataXml("a b"), dark, WIDTH, HEIGHT, "arrow2");
    const colors = shapes.flatMap(({ text }) => text?.paragraphs.flatMap(({ runs }) => runs.map(({ color }) => color)));
    expect(colors.filter(Boolean)).toEqual(["#FFFFFF", "#FFFFFF"]);
  });

  it.each(["hierarchy1", "process1", "radial2", "list1"])("%s contains all texts of the data", (id) => {
    const links = id === "hierarchy1" ? "a b a>x x>y" : "a b a>x b>y";
    const written = layout(links, id).map(textOf).join("|").split("|").filter(Boolean);
    expect(written.sort()).toEqual(["a", "b", "x", "y"]);
  });

  it("boxes have the formats of the diagram's style, and the sizes and positions that people have changed", () => {
    const change =
      '<dgm:pt modelId="p" type="pres"><dgm:prSet custScaleX="50000" custLinFactNeighborX="25000"/></dgm:pt>';
    const data = dataXml("a a>x a>y", change).replace(
      "</dgm:cxnLst>",
      '<dgm:cxn type="presOf" srcId="x" destId="p"/>$&',
    );
    const look = `<a:fillRef idx="1"/><a:fontRef idx="minor">${rgb("123456")}</a:fontRef>`;
    const style = `<dgm:styleDef><dgm:styleLbl name="node1"><dgm:style>${look}</dgm:style></dgm:styleLbl></dgm:styleDef>`;
    const [x, y] = layoutDiagramFallback(data, ctx, WIDTH, HEIGHT, "matrix1", undefined, undefined, style);
    expect([x?.transform.offset, y?.transform.offset]).toMatchObject([
      { x: WIDTH / 4, cx: WIDTH / 4 },
      { x: WIDTH / 2, cx: WIDTH / 2 },
    ]);
    expect(x).toMatchObject({
      fill: { color: `#${THEME_COLORS.accent1}` },
      text: { paragraphs: [{ runs: [{ color: "#123456" }] }] },
    });
  });

  it("the font size fits the smallest box", () => {
    const sizeIn = (links: string) => layout(links, "process1")[0]!.text!.paragraphs[0]!.runs[0]!.fontSize!;
    expect(sizeIn("a b")).toBe(30);
    expect(sizeIn("some-very-long-word b c")).toBeLessThan(15);
    expect(sizeIn("chemogenous b c")).toBeLessThan(sizeIn("fertilities b c"));
  });

  it("the text of a pyramid's tip is in a separate box, since it can extend beyond the edges", () => {
    const [tip, text] = layout("a b", "pyramid1");
    expect([tip!.presetGeometry, textOf(tip!), text!.presetGeometry, textOf(text!)]).toEqual([
      "triangle",
      undefined,
      "rect",
      "a",
    ]);
  });

  it("list items have their own fills", () => {
    const own = `<dgm:pt modelId="b"><dgm:spPr><a:solidFill>${rgb("010203")}</a:solidFill></dgm:spPr><dgm:t>${body("b")}</dgm:t></dgm:pt>`;
    const list = layout("a a>b", "vList5", own).find((shape) => textOf(shape) === "b");
    expect(list).toMatchObject({
      fill: { color: "#010203" },
      text: { paragraphs: [{ runs: [{ color: "#FFFFFF" }] }] },
    });
  });

  it("picks the grid with the widest boxes and centres its last row", () => {
    const shapes = layout("a b c d e");
    expect(shapes.map(textOf)).toEqual(["a", "b", "c", "d", "e"]);
    expect(boxOf(shapes, "a")).toMatchObject({ x: 0, cx: Math.round(WIDTH / 3.23) });
    expect(boxOf(shapes, "d").x + boxOf(shapes, "e").x + boxOf(shapes, "e").cx).toBeCloseTo(WIDTH, -1);
  });

  it("fills nodes with their own colour, the plain colours of the cycle, or the first accent", () => {
    const own = `<dgm:pt modelId="b"><dgm:spPr><a:solidFill>${rgb("010203")}</a:solidFill></dgm:spPr></dgm:pt>`;
    const list = `<a:schemeClr val="accent2"><a:lumMod val="1"/></a:schemeClr>${rgb("aa0000")}`;
    const colors = `<dgm:colorsDef><dgm:styleLbl name="node1"><dgm:fillClrLst>${list}</dgm:fillClrLst></dgm:styleLbl></dgm:colorsDef>`;
    expect(layout("a b", undefined, own, colors)).toMatchObject([
      { fill: { color: "#AA0000" } },
      { fill: { color: "#010203" } },
    ]);
    expect(layout("a")).toMatchObject([{ fill: { color: `#${THEME_COLORS.accent1}` } }]);
  });

  it("texts keep their own formats, and are dark on a pale fill", () => {
    const run = (text: string, look = "") => `<a:r><a:rPr>${look}</a:rPr><a:t>${text}</a:t></a:r>`;
    const red = run("red", `<a:solidFill>${rgb("FF0000")}</a:solidFill>`).replace("<a:rPr>", '<a:rPr b="1">');
    const pale = `<dgm:spPr><a:solidFill>${rgb("F3F9FB")}</a:solidFill></dgm:spPr>`;
    const own = `<dgm:pt modelId="b">${pale}<dgm:t><a:p>${run("plain ")}${red}</a:p></dgm:t></dgm:pt>`;
    expect(layout("a b", undefined, own)[1]!.text!.paragraphs[0]!.runs).toMatchObject([
      { text: "plain ", color: "#333333", bold: false },
      { text: "red", color: "#FF0000", bold: true },
    ]);
  });

  it("bullets are on the right if the data's texts run from right to left", () => {
    const arabic =
      '<dgm:pt modelId="b"><dgm:t><a:p><a:pPr algn="r" rtl="1"/><a:r><a:t>b</a:t></a:r></a:p></dgm:t></dgm:pt>';
    const paragraphs = layout("a a>b", "vList5", arabic).flatMap(({ text }) => text?.paragraphs ?? []);
    expect(paragraphs.find(({ runs }) => runs[0]?.text === "b")).toMatchObject({ align: "right", rtl: true });
  });

  it("survives loops, endless chains and broken data", () => {
    expect(layout("a a>b b>a").map(textOf)).toEqual(["a|b"]);
    expect(layout(`0 ${Array.from({ length: 8000 }, (_, i) => `${i}>${i + 1}`).join(" ")}`)).toHaveLength(1);
    expect(layoutDiagramFallback("<dgm:dataModel>", ctx, WIDTH, HEIGHT)).toEqual([]);
  });

  const hangLeft =
    '<dgm:pt modelId="p" type="pres"><dgm:prSet presAssocID="r"><dgm:presLayoutVars><dgm:hierBranch val="l"/></dgm:presLayoutVars></dgm:prSet></dgm:pt>';
  it.each<[string, string, string, Record<string, [centre: number, row: number]>]>([
    ["children in a row", "r r>a r>b r>c", "", { a: [-1.21, 1], b: [0, 1], c: [1.21, 1] }],
    ["an assistant", "r r>@s r>a r>b", "", { "@s": [-0.605, 1], a: [-0.605, 2] }],
    ["hanging leaves of a deep tree", "r r>m m>n n>a n>b", "", { n: [0, 2], a: [0.25, 3], b: [0.25, 4] }],
    ["a branch that asks to hang left", "r r>a r>b", hangLeft, { a: [-0.25, 1], b: [-0.25, 2] }],
    ["two roots", "r s r>a r>b s>c", "", { s: [1.815, 0] }],
  ])("places %s in an organisation chart", (_, links, morePoints, places) => {
    const shapes = layout(links, "orgChart1", morePoints);
    const root = boxOf(shapes, "r");
    for (const [name, [centre, row]] of Object.entries(places)) {
      expect((boxOf(shapes, name).x - root.x) / root.cx).toBeCloseTo(centre, 4);
      expect((boxOf(shapes, name).y - root.y) / root.cx).toBeCloseTo(row * 0.71, 4);
    }
  });

  it.each([
    ["0.8", 0.8],
    ["1e-1", 0.5],
    ["0", 0.5],
  ])("reads the box height factor %s as %d", (fact, aspect) => {
    const constraint = `<dgm:constr type="h" for="des" forName="rootComposite1" refType="w" refForName="rootComposite1" fact="${fact}"/>`;
    const box = boxOf(layoutDiagramFallback(dataXml("r"), ctx, WIDTH, HEIGHT, "orgChart1", undefined, constraint), "r");
    expect(box.cy / box.cx).toBeCloseTo(aspect);
  });
});

it("findDescendantPic looks six levels down", () => {
  const at = (depth: number) => findDescendantPic(parseXml(`${"<x>".repeat(depth)}<p:pic/>${"</x>".repeat(depth)}`));
  expect([at(6)?.name, at(7)]).toEqual(["p:pic", undefined]);
});
