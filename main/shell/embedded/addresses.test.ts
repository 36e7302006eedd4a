import { expect, test } from "vitest";
import { normalizeBrowserUrl } from "../../../shared/desktop/index.ts";
import { isTessaryUrl, stripSiteSuffix } from "./tessary-addresses.ts";

test.each([
  [" HTTPS://Example.com/a b ", "https://example.com/a%20b"],
  ["http://LOCALHOST:81", "http://localhost:81/"],
  ["http://[::1]:81/x", "http://[::1]:81/x"],
  ["http://example.com", undefined],
  ["http://127.0.0.1.example.com", undefined],
  ["https://user@example.com", undefined],
  ["https://example.com/\n", undefined],
  ["file:///etc/passwd", undefined],
  ["javascript:alert(1)", undefined],
  ["/relative", undefined],
  ["https://example.com/".padEnd(8193, "a"), undefined],
])("what a browser tab may load, case %#", (text, address) => {
  expect(normalizeBrowserUrl(text)).toBe(address);
});

test.each([
  ["https://DOCS.example/a", true],
  ["https://eu.docs.example:8443", true],
  ["https://evildocs.example", false],
  ["https://docs.example@evil.example", false],
  ["http://docs.example", false],
  ["docs.example", false],
])("%s belongs to the cloud documents: %s", (text, belongs) => {
  expect(isTessaryUrl(text, ["docs.example"])).toBe(belongs);
});

test.each([
  ["新建 DOCX 文档 - Sornel 云文档", "新建 DOCX 文档"],
  ["计划–SORNEL云文档 ", "计划"],
  [" - Sornel 云文档", " - Sornel 云文档"],
])("the window of %s is titled %s", (title, shown) => {
  expect(stripSiteSuffix(title)).toBe(shown);
});
