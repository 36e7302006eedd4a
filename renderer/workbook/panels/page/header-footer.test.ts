import { expect, test } from "vitest";
import { writeHeaderFooterText } from "../../../../shared/workbook/index.ts";
import { headerFooterState, parseHeaderFooterLooks, parseHeaderFooterSections } from "./header-footer.ts";

test.each([
  ["&LPage &P&RConfidential", { left: "Page &P", right: "Confidential" }],
  ['&"Arial,Bold"&14Title', { center: "Title" }],
  ["&KFF0000Red &BBold", { center: "Red Bold" }],
  ["Fish && chips&", { center: "Fish && chips&" }],
  ["&l&d&r&n", { left: "&D", right: "&N" }],
  ["&B&I", null],
])("%s", (text, sections) => {
  expect(parseHeaderFooterSections(text)).toEqual(sections);
});

test("a section of a header is printed with its first format", () => {
  expect(parseHeaderFooterLooks('&L&"Arial,Bold"&14Title &9small&C&K00FF00&I&P&R&D')).toEqual({
    left: { font: "Arial", bold: true, italic: false, size: 14 },
    center: { color: "#00FF00", italic: true },
  });
});

test("changing one section doesn't change the others or their formats", () => {
  const before = '&L&8&K808080机密&"Arial"!&C&"微软雅黑,Bold"&14净值&R&G';
  const changed = { left: "机密!", center: "2026 净值" };
  expect(writeHeaderFooterText(changed, before)).toBe('&L&8&K808080机密&"Arial"!&C&"微软雅黑,Bold"&14 2026 净值');
  expect(headerFooterState({ header: changed }, { oddHeader: before }).looks?.header).toMatchObject({
    left: { size: 8, color: "#808080" },
    center: { font: "微软雅黑", size: 14 },
  });
});

test("changes have priority over the file, and unsupported settings are kept", () => {
  const file = { oddHeader: "&CFile", oddFooter: "&LFoot" };
  expect(headerFooterState({ header: null }, file)).toMatchObject({ header: null, footer: { left: "Foot" } });
  expect(headerFooterState({}, { oddHeader: `&L${"x".repeat(256)}` })).toMatchObject({
    restriction: "sectionTextTooLong",
  });
});
