import { describe, expect, it } from "vitest";
import type { ElementType } from "../../model/index.ts";
import { customGeometryXml, patchElementXfrm, patchPictureSrcRect } from "../index.ts";

describe("patchElementXfrm", () => {
  const transform = { offset: { x: -0.2, y: 1.5, cx: 3, cy: 4 }, rot: -5400000, flipH: false, flipV: true };
  const box = '<a:off x="0" y="2"/><a:ext cx="3" cy="4"/>';
  const old = '<a:off x="9" y="9"/><a:ext cx="9" cy="9"/>';
  const xfrm = (rest = "", name = "a:xfrm") => `<${name} rot="-5400000" flipV="1">${box}${rest}</${name}>`;
  const child = `<p:sp><p:spPr><a:xfrm>${old}</a:xfrm></p:spPr></p:sp>`;
  const space = '<a:chOff x="1" y="1"/><a:chExt cx="2" cy="2"/>';

  it.each<[string, ElementType, string, string]>([
    ["a placeholder that inherits its place", "text", "<p:spPr/>", `<p:spPr>${xfrm()}</p:spPr>`],
    ["an empty transform", "shape", '<p:spPr><a:xfrm flipH="1"/><a:ln/></p:spPr>', `<p:spPr>${xfrm()}<a:ln/></p:spPr>`],
    [
      "a group",
      "group",
      `<p:grpSpPr><a:xfrm>${old}${space}</a:xfrm></p:grpSpPr>${child}`,
      `<p:grpSpPr>${xfrm(space)}</p:grpSpPr>${child}`,
    ],
    ["a group without a transform", "group", `<p:grpSpPr/>${child}`, `<p:grpSpPr>${xfrm()}</p:grpSpPr>${child}`],
    ["a graphic frame", "table", `<p:xfrm>${old}</p:xfrm>${child}`, xfrm("", "p:xfrm") + child],
    ["a frame without a transform", "passthrough", child, child],
  ])("places %s", (_, type, before, after) => {
    expect(patchElementXfrm({ type, transform }, before)).toBe(after);
    expect(patchElementXfrm({ type, transform }, after)).toBe(after);
  });

  it("drops a cleared rotation and flip, but no attribute it doesn't know", () => {
    const upright = { ...transform, rot: 0, flipV: false };
    expect(patchElementXfrm({ type: "shape", transform: upright }, "<p:spPr/>")).toContain(`<a:xfrm>${box}</a:xfrm>`);
    const before = `<p:spPr><a:xfrm rot="1" xmlns:a="urn:a" flipV="1">${old}</a:xfrm></p:spPr>`;
    expect(patchElementXfrm({ type: "shape", transform: upright }, before)).toBe(
      `<p:spPr><a:xfrm xmlns:a="urn:a">${box}</a:xfrm></p:spPr>`,
    );
  });
});

describe("patchPictureSrcRect", () => {
  const picture = (crop: string) =>
    `<p:pic><p:blipFill><a:blip><a:lum/></a:blip>${crop}<a:stretch/></p:blipFill></p:pic>`;

  it.each([
    [{ l: 0.25, t: 0, r: 0.1, b: 0 }, '<a:srcRect l="25000" r="10000"/>'],
    [{ l: -0.2, t: 1.7, r: Number.NaN }, '<a:srcRect t="100000"/>'],
    [{}, "<a:srcRect/>"],
    [null, ""],
  ])("writes %j", (crop, expected) => {
    for (const before of ["", '<a:srcRect b="5"></a:srcRect>', expected]) {
      expect(patchPictureSrcRect(picture(before), crop)).toBe(picture(expected));
    }
  });
});

describe("customGeometryXml", () => {
  it("writes the paths in a fixed order, each with its paint", () => {
    const pt = (x: number, y: number) => `<a:pt x="${x}" y="${y}"/>`;
    const start = `<a:moveTo>${pt(0, 0)}</a:moveTo>`;
    const path = (paint: string, commands: string) =>
      `<a:path w="100000" h="100000" ${paint}>${start}${commands}</a:path>`;
    const spec = { strokePath: "M0 0Q0.5.5 1-2", fillPath: "M0,0 C0 0 0 0 1e2 0", path: "M-0.000005 0 L.333333 1Z" };
    expect(customGeometryXml(spec)).toBe(
      '<a:custGeom><a:avLst/><a:gdLst/><a:ahLst/><a:cxnLst/><a:rect l="0" t="0" r="r" b="b"/><a:pathLst>' +
        path('fill="norm" stroke="1"', `<a:lnTo>${pt(33333, 100000)}</a:lnTo><a:close/>`) +
        path('fill="norm" stroke="0"', `<a:cubicBezTo>${pt(0, 0)}${pt(0, 0)}${pt(1e7, 0)}</a:cubicBezTo>`) +
        path('fill="none" stroke="1"', `<a:quadBezTo>${pt(50000, 50000)}${pt(100000, -200000)}</a:quadBezTo>`) +
        "</a:pathLst></a:custGeom>",
    );
  });

  it.each<[string, unknown[]]>([
    ["customGeometry must be a path object", [null, [], "M0 0"]],
    ["Unknown customGeometry field", [{ path: "M0 0", constructor: 1 }]],
    [
      "Freeform path must be a non-empty string of at most 100000 characters",
      [{ path: null }, { path: " " }, { path: "M0 0".padEnd(100001) }],
    ],
    ["Freeform paths support absolute M/L/C/Q/Z commands only", [{ path: "m0 0" }, { path: "M0 0H1" }]],
    ["Freeform paths must start with M and explicitly name each command", [{ path: "M0 0 1 1" }, { path: "L0 0" }]],
    [
      "Freeform coordinates must be finite normalized values within [-100,100]",
      [{ path: "M0 0 C1 1" }, { path: "M0 L" }, { path: "M0 101" }],
    ],
    ["Freeform path requires a moveTo", [{ path: "," }]],
    ["customGeometry requires path, fillPath or strokePath", [{}]],
  ])("refuses with: %s", (message, specs) => {
    for (const spec of specs) expect(() => customGeometryXml(spec)).toThrow(message);
  });
});
