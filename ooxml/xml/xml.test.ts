import { expect, test } from "vitest";
import {
  appendChild,
  escapeXmlAttr,
  findElement,
  getAttr,
  parseXml,
  removeAttr,
  replaceElements,
  setAttr,
  sliceSpan,
  topLevelChildren,
} from "./index.ts";

test.each([
  [" x ", " x "],
  ["A&#x42;&#67;", "ABC"],
  ["&amp;#65; &amp;amp;", "&#65; &amp;"],
  ["&#X41; &nbsp; &#;", "&#X41; &nbsp; &#;"],
  ["a<!-- <b> -->b<![CDATA[<&amp;>]]><?pi >?>", "ab<&amp;>"],
])("the text %j reads as %j", (written, read) => {
  expect(parseXml(`\uFEFF<?xml version="1.0"?>\n<a:t>${written}</a:t>`).child("a:t")?.text).toBe(read);
});

test("elements have their attributes, their children in order, and their position in the text", () => {
  const xml = `<p><off x = '1>' y=" 12.7 "/><fill/><off on="true"></off ></p>`;
  const parent = parseXml(xml).child("p")!;
  const [first, second] = parent.all("off");
  expect([first!.attr("x"), first!.attr("y"), first!.int("y"), second!.flag("on")]).toEqual(["1>", " 12.7 ", 12, true]);
  expect(sliceSpan(xml, second!)).toBe('<off on="true"></off >');
  expect([parent.child("fill")?.name, parent.given("fill")]).toEqual(["fill", undefined]);
  expect(parseXml(xml, { trimAttributes: true }).at("p", "off")?.attr("y")).toBe("12.7");
});

test.each([
  "<a>",
  "<a></b>",
  "<a></ab>",
  "</a>",
  "<a",
  "<a b>",
  "<a b=c/>",
  '<a b="c/>',
  "<a><!-- </a>",
  "<a>&#x110000;</a>",
  "<a>".repeat(100_000),
])("broken XML fails (%#)", (xml) => {
  expect(() => parseXml(xml)).toThrow(expect.objectContaining({ code: "XML_MALFORMED" }));
});

test("raw scans find whole elements, by exact name and past nesting, quotes and comments", () => {
  const xml = '<root><gPr/><g n="a>b"><g><x/></g><!-- </g> --></g> text <!-- <y/> --><z/></root>';
  expect(sliceSpan(xml, findElement(xml, "g")!)).toBe('<g n="a>b"><g><x/></g><!-- </g> --></g>');
  expect(topLevelChildren(xml, "<root>".length, xml.length).map(({ name }) => name)).toEqual(["gPr", "g", "z"]);
  expect(replaceElements(xml, "g", () => "$&")).toBe("<root><gPr/>$& text <!-- <y/> --><z/></root>");
  expect(appendChild(xml, findElement(xml, "z")!, "<c/>")).toContain("<z><c/></z></root>");
});

test.each(["<!-- <g>old</g> -->", "<![CDATA[<g>]]>", "<gPr/></g>", "<g <x/>"])("a search passes over %s", (before) => {
  const xml = `${before}<g>new</g>`;
  expect(sliceSpan(xml, findElement(xml, "g")!)).toBe("<g>new</g>");
});

test.each(["<?", "<!--", "<![CDATA[", "<g ", '<g "', ' b=""'])("a million times %s doesn't stall a search", (junk) => {
  expect(findElement(`<g ${junk.repeat(1_000_000)}`, "g")).toBeUndefined();
});

test("attributes are changed in place, but not similar text in a value or a child", () => {
  const xml = `<a title=' b="0"' b='1'><c d="2"/></a>`;
  expect(setAttr(xml, "b", '$1<"')).toBe(`<a title=' b="0"' b="$1&lt;&quot;"><c d="2"/></a>`);
  expect(setAttr(xml, "d", 3)).toBe(`<a d="3" title=' b="0"' b='1'><c d="2"/></a>`);
  expect(removeAttr(xml, "b")).toBe(`<a title=' b="0"'><c d="2"/></a>`);
  expect([getAttr(xml, "b"), getAttr(xml, "d")]).toEqual(["1", undefined]);
});

test("escaping removes characters that XML doesn't allow", () => {
  expect(escapeXmlAttr("a\u0000\u000b\ud800😀\uffffb")).toBe("a😀b");
});

test("tabs and line breaks in an attribute are written so that every reader keeps them", () => {
  expect(escapeXmlAttr("a\tb\r\nc")).toBe("a&#9;b&#13;&#10;c");
});
