import { describe, expect, it } from "vitest";
import { parseXml, sliceSpan } from "../../../ooxml/index.ts";
import { corpusDecks, unzipParts } from "../../testing/index.ts";
import { CREATION_ID_RE, scanSlide, withCreationId } from "./index.ts";

const HEAD = "<p:sld><p:spTree a='>'><p:grpSpPr/>";
const TAIL = "</p:spTree></p:sld>";

function rejoined(xml: string): string {
  const { bodyPrefix, elements, bodySuffix } = scanSlide(xml);
  return bodyPrefix + elements.map((span) => sliceSpan(xml, span) + (span.gapAfter ?? "")).join("") + bodySuffix;
}

describe("scanSlide", () => {
  it("cuts an empty tree at its end tag", () => {
    expect(scanSlide(HEAD + TAIL)).toEqual({ elements: [], bodyPrefix: HEAD, bodySuffix: TAIL });
  });

  it("leaves room for new elements before the extension list of an empty tree", () => {
    expect(scanSlide(`${HEAD}<p:extLst><p:ext/></p:extLst>${TAIL}`).bodyPrefix).toBe(HEAD);
  });

  it("finds the top-level elements, and keeps everything between and around them", () => {
    const group = `<p:grpSp><!-- it's </p:grpSp> --><p:grpSp><p:sp n="/>"></p:sp></p:grpSp></p:grpSp>`;
    const gap = "\n<!-- <p:sp> --><p:contentPart><p:sp/></p:contentPart>";
    const xml = `${HEAD}<p:sp/>${group}${gap}<p:pic></p:pic> <p:extLst/>${TAIL}`;
    const { elements, bodySuffix } = scanSlide(xml);
    expect(elements.map((span) => [sliceSpan(xml, span), span.gapAfter])).toEqual([
      ["<p:sp/>", undefined],
      [group, gap],
      ["<p:pic></p:pic>", undefined],
    ]);
    expect(bodySuffix).toBe(` <p:extLst/>${TAIL}`);
    expect(rejoined(xml)).toBe(xml);
  });

  it.each([
    ["<p:sld><p:spTreeX></p:spTreeX></p:sld>", "slide xml has no <p:spTree> element"],
    [`${HEAD}</p:sp>${TAIL}`, "unexpected closing tag </p:sp> at spTree level"],
    [`${HEAD}<p:sp>`, "slide xml: unterminated <p:spTree>"],
  ])("refuses %s", (xml, message) => {
    expect(() => scanSlide(xml)).toThrow(message);
  });

  it.skipIf(corpusDecks().length === 0)("loses nothing of real slides", { timeout: 60_000 }, () => {
    const slides = corpusDecks().flatMap(({ bytes }) => {
      try {
        return [...unzipParts(bytes)].filter(([path]) => /^ppt\/slides\/[^/]+\.xml$/.test(path));
      } catch {
        return [];
      }
    });
    const texts = slides.map(([, bytes]) => Buffer.from(bytes).toString());
    expect(texts.filter((xml) => xml.includes("</p:spTree>") && rejoined(xml) !== xml)).toEqual([]);
  });
});

describe("withCreationId", () => {
  it.each([
    ['<p:cNvPr id="2" />', '<p:cNvPr id="2" ><a:extLst>ID</a:extLst></p:cNvPr>'],
    ["<p:cNvPr><a:hlinkClick/></p:cNvPr>", "<p:cNvPr><a:hlinkClick/><a:extLst>ID</a:extLst></p:cNvPr>"],
    ["<p:cNvPr><a:extLst><a:ext/></a:extLst> </p:cNvPr>", "<p:cNvPr><a:extLst><a:ext/>ID</a:extLst> </p:cNvPr>"],
    ["<p:cNvPr><a:extLst/></p:cNvPr>", "<p:cNvPr><a:extLst>ID</a:extLst></p:cNvPr>"],
    ["<p:cNvPr/><p:cNvPr/>", "<p:cNvPr><a:extLst>ID</a:extLst></p:cNvPr><p:cNvPr/>"],
  ])("adds an id to %s only once", (xml, expected) => {
    const stamped = withCreationId(xml);
    expect(stamped.replace(/<a:ext uri.*?<\/a:ext>/, "ID").replace(/ xmlns:a=".*?"/, "")).toBe(expected);
    expect(stamped).toMatch(CREATION_ID_RE);
    expect(() => parseXml(stamped)).not.toThrow();
    expect(withCreationId(stamped)).toBe(stamped);
  });
});
