import { describe, expect, it } from "vitest";
import { element, rgb, scheme, solidFill, THEME } from "../../../../ooxml/drawing/testing/sample-theme.ts";
import {
  detachedAnchor,
  line,
  parseConnector,
  parseMasterTextStyles,
  parsePlaceholderMap,
  parseSpShape,
  resolvePlaceholderGeometry,
  type SlideParseContext,
  solid,
} from "../index.ts";

const sp = ({ ph = "", box = "", spPr = "", rest = "" }) =>
  `<p:sp><p:nvSpPr><p:cNvSpPr ${box}/><p:nvPr>${ph}</p:nvPr></p:nvSpPr><p:spPr>${spPr}</p:spPr>${rest}</p:sp>`;
const read = (parts: Parameters<typeof sp>[0], ctx: SlideParseContext = { theme: THEME }) =>
  parseSpShape(element(sp(parts)), detachedAnchor(), ctx);
const styleRef = (kind: string, idx: number) =>
  `<p:style><a:${kind}Ref idx="${idx}">${scheme("accent1")}</a:${kind}Ref></p:style>`;

const TEXT = "<p:txBody><a:bodyPr/><a:p><a:r><a:t>x</a:t></a:r></a:p></p:txBody>";
const RECT = '<a:prstGeom prst="rect"/>';
const RED = solidFill(rgb("FF0000"));
const BOX = 'txBox="1"';

describe("shapes", () => {
  const path =
    '<a:pathLst><a:path><a:moveTo><a:pt x="0" y="0"/></a:moveTo><a:lnTo><a:pt x="1" y="1"/></a:lnTo></a:path></a:pathLst>';

  it.each([
    [{ rest: TEXT }, "text"],
    [{}, "shape"],
    [{ spPr: RECT, rest: TEXT }, "shape"],
    [{ box: BOX, spPr: `${RECT}<a:noFill/><a:ln><a:noFill/></a:ln>`, rest: styleRef("ln", 1) + TEXT }, "text"],
    [{ box: BOX, spPr: RECT, rest: styleRef("ln", 1) + TEXT }, "shape"],
    [{ box: BOX, spPr: RECT + RED, rest: TEXT }, "shape"],
    [{ spPr: "<a:custGeom/>", rest: TEXT }, "text"],
    [{ spPr: `<a:xfrm><a:ext cx="9" cy="9"/></a:xfrm><a:custGeom>${path}</a:custGeom>`, rest: TEXT }, "shape"],
  ])("tells text from shape: %j", (parts, type) => {
    expect(read(parts).type).toBe(type);
  });

  it.each([
    ["fill", 0, "fill", undefined],
    ["fill", 2, "fill", { type: "image", mediaRef: "theme.png", mode: "stretch" }],
    ["fill", 9, "fill", solid("#4472C4")],
    ["fill", 1001, "fill", solid("#EEEEEE")],
    ["ln", 1, "stroke", line("#4472C4", 6350)],
    ["ln", 2, "stroke", line("#4472C4")],
    ["effect", 1, "shadow", { color: "#4472C4", blurRad: 0, dist: 5, dirDeg: 0 }],
  ] as const)("follows the %s reference %d", (kind, idx, field, expected) => {
    const ctx = { theme: THEME, themeMediaRels: new Map([["rId1", "theme.png"]]) };
    expect(read({ rest: styleRef(kind, idx) }, ctx)[field]).toEqual(expected);
  });

  it("a gradient that only has a direction gets its colours from the style", () => {
    const gradient = `<a:gradFill><a:gsLst><a:gs>${rgb("FF0000")}</a:gs></a:gsLst><a:lin ang="5400000"/></a:gradFill>`;
    const ctx = { theme: { ...THEME, fillStyles: [element(`<style>${gradient}</style>`)] } };
    const angleOf = (spPr: string) => read({ spPr, rest: styleRef("fill", 1) }, ctx).fill;
    const styled = { type: "gradient", stops: [{ pos: 0, color: "#FF0000" }], angle: 5400000 };
    expect(angleOf("")).toEqual(styled);
    expect(angleOf('<a:gradFill><a:lin ang="2700000"/></a:gradFill>')).toEqual({ ...styled, angle: 2700000 });
  });

  it.each([BOX, ""])("takes the default text style, text box or not: %j", (box) => {
    const defaultTextStyle = { levels: [{ color: "#FFFFFF", fontSize: 24 }] };
    const run = read({ box, rest: TEXT }, { defaultTextStyle }).text?.paragraphs[0]?.runs[0];
    expect([run?.color, run?.fontSize]).toEqual(["#FFFFFF", 24]);
  });

  it("takes the font that its style names, ahead of the default text style", () => {
    const theme = { ...THEME, majorFont: "Major", minorFont: "Minor" };
    const defaultTextStyle = { levels: [{ latinFont: "Default" }] };
    const fontOf = (idx: string) => {
      const rest = `<p:style><a:fontRef idx="${idx}"/></p:style>${TEXT}`;
      return read({ rest }, { theme, defaultTextStyle }).text?.paragraphs[0]?.runs[0]?.fontFamily;
    };
    expect(["major", "minor", "none"].map(fontOf)).toEqual(["Major", "Minor", "Default"]);
  });

  it("drops the theme's shadow for a glow of its own", () => {
    const spPr = `<a:effectLst><a:glow>${rgb("FF0000")}</a:glow></a:effectLst>`;
    expect(read({ spPr, rest: styleRef("effect", 1) })).not.toHaveProperty("shadow");
  });
});

describe("placeholders", () => {
  const part = (root: string, shapes: string[], rest = "") =>
    `<${root}><p:cSld><p:spTree>${shapes.join("")}</p:spTree></p:cSld>${rest}</${root}>`;
  const at = (x: number) => `<a:xfrm><a:off x="${x}"/></a:xfrm>`;
  const bodyPr = (attributes: string) => `<p:txBody><a:bodyPr ${attributes}/></p:txBody>`;
  const layout = part("p:sldLayout", [
    sp({ ph: "<p:ph/>", spPr: at(9) }),
    sp({ ph: '<p:ph type="title"/>', spPr: at(1) + RECT, rest: bodyPr('lIns="1"') }),
    sp({ ph: '<p:ph type="pic" idx=" 1 "/>', spPr: at(2), rest: bodyPr('anchor="b"') }),
  ]);
  const master = part(
    "p:sldMaster",
    [
      sp({
        ph: '<p:ph type="ctrTitle"/>',
        spPr: `${at(3)}<a:prstGeom prst="ellipse"/>${RED}`,
        rest: bodyPr('anchor="ctr" lIns="2" tIns="3"'),
      }),
      sp({ ph: '<p:ph type="dt" idx="2"/>', spPr: at(4) }),
    ],
    `<p:txStyles><p:titleStyle><a:lvl1pPr><a:buChar char="-"/>
      <a:defRPr sz="4400">${RED}</a:defRPr></a:lvl1pPr></p:titleStyle></p:txStyles>`,
  );
  const ctx = {
    theme: THEME,
    layoutPlaceholders: parsePlaceholderMap(layout, THEME),
    masterPlaceholders: parsePlaceholderMap(master, THEME),
    masterTextStyles: parseMasterTextStyles(master, THEME),
  };
  const TITLE = '<p:ph type="ctrTitle"/>';

  it.each([
    ["", undefined, '1"', true],
    ["", '0"', '1"', undefined],
    ['anchorCtr="0"', '1"', '1"', undefined],
    ['anchorCtr="1"', undefined, undefined, true],
  ])(
    "with %j on the slide, %s in the layout and %s in the master centres its text: %s",
    (own, inLayout, inMaster, expected) => {
      const stated = (value?: string) => [sp({ ph: TITLE, rest: bodyPr(value ? `anchorCtr="${value}` : "") })];
      const shape = read({ ph: TITLE, rest: bodyPr(own) }, inheriting(stated(inLayout), stated(inMaster)));
      expect(shape.text?.isCentered).toBe(expected);
    },
  );

  it.each([
    [TITLE, 1, "middle"],
    ['<p:ph idx="1"/>', 2, undefined],
    ['<p:ph type="pic" idx="7"/>', 2, "bottom"],
    ['<p:ph type="tbl" idx="2"/>', 4, undefined],
    ['<p:ph idx="2"/>', 9, undefined],
    ['<p:ph idx="01"/>', 9, undefined],
    ["<p:ph/>", 9, undefined],
  ])("finds the counterpart of %s", (ph, x, anchor) => {
    const shape = read({ ph, rest: TEXT }, ctx);
    expect([shape.transform.offset.x, shape.text?.anchor]).toEqual([x, anchor]);
  });

  it("the layout's formats have priority over the master's, and the font reference over both", () => {
    expect(read({ ph: TITLE, rest: styleRef("font", 0) + TEXT }, ctx)).toMatchObject({
      fill: solid("#FF0000"),
      text: { insets: { l: 1, t: 3, r: 91440 }, paragraphs: [{ runs: [{ fontSize: 44, color: "#4472C4" }] }] },
    });
    expect(resolvePlaceholderGeometry(ctx.layoutPlaceholders, ctx.masterPlaceholders, "title")).toBeUndefined();
    expect(resolvePlaceholderGeometry(undefined, ctx.masterPlaceholders, "title")?.attr("prst")).toBe("ellipse");
  });

  const BODY = '<p:ph idx="1"/>';
  const inheriting = (layoutShapes: string[], masterShapes: string[]) => ({
    layoutPlaceholders: parsePlaceholderMap(part("p:sldLayout", layoutShapes)),
    masterPlaceholders: parsePlaceholderMap(part("p:sldMaster", masterShapes)),
  });

  it("formats that its layout placeholder doesn't have come from the master, and not from another placeholder", () => {
    const caption = sp({ ph: '<p:ph idx="11"/>', spPr: at(5) + RED, rest: bodyPr('anchor="b"') });
    const maps = inheriting([caption, sp({ ph: BODY })], [sp({ ph: BODY, spPr: at(6) })]);
    const shape = read({ ph: BODY, rest: TEXT }, maps);
    expect([shape.transform.offset.x, shape.text?.anchor, shape.fill]).toEqual([6, undefined, undefined]);
  });

  it.each([
    ["", "", "eaVert"],
    ["", 'vert="horz"', undefined],
    ['vert="horz"', "", undefined],
  ])(
    "text is vertical as in its layout or master, unless the slide or the layout makes it horizontal: %j, %j",
    (onLayout, own, vert) => {
      const [ownBody, layoutBody] = [bodyPr(own), onLayout && bodyPr(onLayout)];
      const maps = inheriting([sp({ ph: BODY, rest: layoutBody })], [sp({ ph: BODY, rest: bodyPr('vert="eaVert"') })]);
      expect(read({ ph: BODY, rest: ownBody }, maps).text?.vert).toBe(vert);
    },
  );

  it.each([
    ["", "ellipse"],
    [bodyPr('anchor="b"'), undefined],
  ])("the master's outline is only used if the layout's placeholder has none: %j", (rest, preset) => {
    const maps = inheriting([sp({ ph: BODY, rest })], [sp({ ph: BODY, spPr: '<a:prstGeom prst="ellipse"/>' })]);
    const inherited = resolvePlaceholderGeometry(maps.layoutPlaceholders, maps.masterPlaceholders, undefined, "1");
    expect(inherited?.attr("prst")).toBe(preset);
  });

  const border = (color: string) => `<a:ln w="5">${solidFill(rgb(color))}</a:ln>`;
  const shadow = `<a:effectLst><a:outerShdw dist="7">${rgb("00FF00")}</a:outerShdw></a:effectLst>`;
  const slanted =
    '<a:custGeom><a:pathLst><a:path><a:lnTo><a:pt x="1" y="1"/></a:lnTo></a:path></a:pathLst></a:custGeom>';
  const rounded = '<a:prstGeom prst="roundRect"><a:avLst><a:gd name="adj" fmla="val 7"/></a:avLst></a:prstGeom>';
  const [blue, red] = [line("#0000FF", 5), line("#FF0000", 5)];

  it.each([
    ["", rounded, ["roundRect", { adj: 7 }, undefined, blue, 7]],
    ["", slanted, [undefined, undefined, { path: "L 1 1" }, blue, 7]],
    [RECT, rounded, ["rect", undefined, undefined, blue, 7]],
    [border("FF0000"), "", [undefined, undefined, undefined, red, 7]],
    ["<a:ln><a:noFill/></a:ln><a:effectLst/>", "", [undefined, undefined, undefined, undefined, undefined]],
  ])("a placeholder that only has %j gets its other formats from its layout and master", (spPr, geometry, look) => {
    const maps = inheriting(
      [sp({ ph: BODY, spPr: `<a:xfrm><a:ext cx="1" cy="1"/></a:xfrm>${geometry}${border("0000FF")}` })],
      [sp({ ph: BODY, spPr: border("00FFFF") + shadow })],
    );
    const shape = read({ ph: BODY, spPr, rest: TEXT }, maps);
    const { presetGeometry, adjust, customGeometry, stroke } = shape;
    expect([presetGeometry, adjust, customGeometry, stroke, shape.shadow?.dist]).toEqual(look);
  });

  it.each([
    ["", { numCol: 2, spcCol: 9, wrap: false, rotationDeg: 90 }],
    ['numCol="1" wrap="square" rot="0"', { numCol: undefined, wrap: true, rotationDeg: undefined }],
  ])("a text that only has %j gets its columns, rotation and wrapping from its layout", (own, expected) => {
    const onLayout = bodyPr('numCol="2" spcCol="9" wrap="none" rot="5400000"');
    const maps = inheriting([sp({ ph: BODY, rest: onLayout })], []);
    const { text } = read({ ph: BODY, rest: bodyPr(own) }, maps);
    const { numCol, spcCol, wrap, rotationDeg } = text ?? {};
    expect({ numCol, spcCol, wrap, rotationDeg }).toEqual(expected);
  });

  it("shares nothing that an edit could change between two shapes", () => {
    const [first, second] = [0, 1].map(() => read({ ph: TITLE, rest: TEXT }, ctx));
    expect(first?.transform.offset).not.toBe(second?.transform.offset);
    expect(first?.text?.paragraphs[0]?.bullet).not.toBe(second?.text?.paragraphs[0]?.bullet);
  });

  it("inherits nothing from a part that doesn't parse", () => {
    expect(parsePlaceholderMap(layout.slice(0, -5))).toEqual({ entries: [] });
    expect(parseMasterTextStyles(master.slice(0, -5))).toEqual({});
  });
});

describe("connectors", () => {
  const connector = (content: string) =>
    parseConnector(element(`<p:cxnSp>${content}</p:cxnSp>`), detachedAnchor(), { theme: THEME });

  it.each([
    ["", line("#111111")],
    [styleRef("ln", 1), line("#4472C4", 6350)],
    [`<p:spPr><a:ln w="19050"/></p:spPr>${styleRef("ln", 1)}`, line("#4472C4", 19050)],
    [`<p:spPr><a:ln><a:noFill/></a:ln></p:spPr>${styleRef("ln", 1)}`, undefined],
  ])("draws %s", (content, stroke) => {
    expect(connector(content).stroke).toEqual(stroke);
  });

  it("only the ends that are attached to a shape are stored", () => {
    const ends = '<p:nvCxnSpPr><p:cNvCxnSpPr><a:stCxn idx="1"/><a:endCxn id="7"/></p:cNvCxnSpPr></p:nvCxnSpPr>';
    expect(connector(ends).connection).toStrictEqual({ end: { id: 7, idx: 0 } });
  });
});
