import { expect, test } from "vitest";
import { extractToolFilePath, extractToolFilePaths, plainMessageText, redactSensitiveText } from "../index.ts";

const BEGIN = "-----BEGIN RSA PRIVATE KEY-----";

test.each([
  [`前 ${BEGIN}\nMIIB\n-----END RSA PRIVATE KEY----- 后`, "前 -----[REDACTED PRIVATE KEY]---- 后"],
  [`${BEGIN}\n${"A".repeat(64)}\nMI`, "-----[REDACTED PRIVATE KEY]"],
  ["postgres://app:hunter2@db/x", "postgres://app:****@db/x"],
  ['{"api_key": "correct-horse"}', '{"api_key": "••••"}'],
  ["**密码**：Abc12345，请妥善保管", "**密码**：••••，请妥善保管"],
  ["https://a.cn/?sig=0123456789abcdefXYZW&b=1", "https://a.cn/?sig=01••••XYZW&b=1"],
  ["Bearer abcdefghij0123456789", "Bearer ab••••6789"],
  ["用 sk-abcdefghij0123456789 吧", "用 sk-ab••••6789 吧"],
])("%j is masked", (text, masked) => {
  expect(redactSensitiveText(text)).toBe(masked);
});

test.each([
  "token: string",
  "password = readLine2024()",
  "max_tokens: 12345678",
  "https://a.cn:8080/a@b",
  "task-management-overview-2026",
  `文件以 ${BEGIN} 开头，然后是正文`,
])("%j is no secret", (text) => {
  expect(redactSensitiveText(text)).toBe(text);
});

test("a copied message contains no payloads, even if an end marker is missing", () => {
  expect(plainMessageText('甲<a2ui-json>{"a":"}"}乙<a2ui-json> 丙\n```cc_rich\nnot json\n```<a2ui-json>[{')).toBe(
    "甲乙<a2ui-json> 丙",
  );
});

test.each([
  ['{"path":"b","file_path":"C:\\\\a\\"', "b"],
  ['{"path":"b","file_path":"C:\\\\a","content":"cut sho', "C:\\a"],
  ["{'file_path': 'it\\'s.md'}", "it's.md"],
  ["open 'deck/page-12.PPTX.html' now", "deck/page-12.PPTX.html"],
  [" ", undefined],
])("the file of the input %j", (input, path) => {
  expect(extractToolFilePath(input)?.file_path).toBe(path);
});

test("the files of an input come in order", () => {
  const input = JSON.stringify({ changes: [{ path: "c" }, "x/page-1.pptx.html", 3], paths: [" a ", ""] });
  expect(extractToolFilePaths(input)).toEqual(["a", "c", "x/page-1.pptx.html", "x/page-1.pptx.html"]);
});
