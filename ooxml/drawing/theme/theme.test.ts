import { describe, expect, it } from "vitest";
import {
  PRESET_COLORS,
  parseClrMap,
  parseTheme,
  resolveColorNode,
  resolveFontRef,
  resolveSchemeColor,
} from "../portable.ts";
import { element, rgb, scheme, solidFill, THEME } from "../testing/sample-theme.ts";

const mod = (name: string, value: number | string) => `<a:${name} val="${value}"/>`;

describe("colours", () => {
  it.each([
    [rgb("ff8800"), "#FF8800"],
    [rgb("FFFFFF", mod("lumMod", 50000)), "#808080"],
    [rgb("4472C4", mod("lumMod", 60000) + mod("lumOff", 40000)), "#8FAADC"],
    [rgb("4472C4", mod("lumOff", 40000) + mod("lumMod", 60000)), "#517CC8"],
    [rgb("1F497D", mod("lumMod", 40000) + mod("lumOff", 60000)), "#8EB4E3"],
    [rgb("EEECE1", mod("lumMod", 75000)), "#C4BD97"],
    [rgb("4472C4", mod("shade", 50000)), "#2F528F"],
    [rgb("4472C4", mod("tint", 40000)), "#CFD5EA"],
    // These occur in the gradients of themes. The expected colours are those of office programs.
    [rgb("4F81BD", mod("tint", 50000) + mod("satMod", 300000)), "#A3C4FF"],
    [rgb("4F81BD", mod("shade", 51000) + mod("satMod", 130000)), "#2C5D98"],
    [rgb("FF0000", `<a:gamma/>${mod("shade", 50196)}<a:invGamma/>`), "#800000"],
    [rgb("00FF00", mod("hueMod", 50000)), "#FFFF00"],
    [rgb("000000", mod("alpha", 50000) + mod("alphaMod", 50000)), "#00000040"],
    [rgb("4472C4", mod("satMod", 0)), "#848484"],
    [rgb("FF0000", mod("hueOff", -7200000) + mod("satOff", -50000)), "#4040BF"],
    [rgb("4472C4", mod("lumMod", "x")), "#000000"],
    [rgb("FF0000", mod("alpha", 50000)), "#FF000080"],
    [rgb("FF0000", mod("alpha", 0)), "#FF000000"],
    [rgb("FF0000", mod("alpha", 100000)), "#FF0000"],
    [rgb("F0"), "#F00000"],
    ['<a:sysClr val="window"/>', "#000000"],
    ['<a:prstClr val="darkSlateGrey"/>', "#2F4F4F"],
    ['<a:prstClr val="DarkBlue"/>', undefined],
    ['<a:scrgbClr r="100000" g="21586" b="0"/>', "#FF8000"],
    [`<a:hslClr hue="14400000" sat="100000" lum="50000">${mod("lumMod", 50000)}</a:hslClr>`, "#000080"],
    [scheme("tx1"), "#111111"],
    [scheme("accent2"), undefined],
    [scheme("phClr"), undefined],
    [scheme("constructor"), undefined],
  ])("%s is %s", (color, expected) => {
    expect(resolveColorNode(element(solidFill(color)), THEME)).toBe(expected);
  });

  it("knows every spelling of the preset colours", () => {
    expect(PRESET_COLORS.size).toBe(190);
  });
});

describe("colour maps", () => {
  const master = '<p:clrMapOvr bg1="accent1"/><p:clrMap bg1="lt1" bg2="dk2"/>';
  const override = (target: string) => `<a:overrideClrMapping bg1="${target}"/>`;

  it.each([
    [undefined, undefined, "#FFFFFF", "#222222"],
    [override("dk2"), "<a:masterClrMapping/>", "#222222", "#EEEEEE"],
    [override("dk2"), override("dk1"), "#111111", "#EEEEEE"],
  ])("uses one complete map: layout %s, slide %s", (layout, slide, bg1, bg2) => {
    const theme = { ...THEME, clrMap: parseClrMap(master, layout, slide) };
    expect([resolveSchemeColor("bg1", theme), resolveSchemeColor("bg2", theme)]).toEqual([bg1, bg2]);
  });
});

describe("themes", () => {
  it("resolves font references", () => {
    const names = ["+mj-lt", "+mj-ea", "+mj-cs", "+mn-cs", "+other", "Arial", ""];
    const expected = ["Major", "MajorEa", "Major", "Minor", "Minor", "Arial", undefined];
    expect(names.map((name) => resolveFontRef(name, THEME))).toEqual(expected);
  });

  it("keeps the style lists of a theme with an unknown root, and no empty ones", () => {
    const lists = "<a:fillStyleLst><a:noFill/></a:fillStyleLst><a:effectStyleLst/>";
    const theme = parseTheme(`<x><a:fmtScheme>${lists}</a:fmtScheme></x>`);
    expect(Object.keys(theme)).toEqual(["colors", "fillStyles"]);
  });
});
