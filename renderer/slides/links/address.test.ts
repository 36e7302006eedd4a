import { expect, test } from "vitest";
import { normalizeAddress } from "./address.ts";

test.each([
  [" example.com/报告 ", "https://example.com/报告"],
  ["intranet:8080/wiki", "https://intranet:8080/wiki"],
  ["http://example.com?a=1&b=2", "http://example.com?a=1&b=2"],
  ["li@example.cn", "mailto:li@example.cn"],
  ["tel:10086", "tel:10086"],
  ["javascript:alert(1)", undefined],
  ["two words", undefined],
  ["", undefined],
])("%j links to %s", (typed, address) => {
  expect(normalizeAddress(typed)).toBe(address);
});
