import { expect, test } from "vitest";
import { redactSensitiveText } from "./error-texts.ts";

test.each([
  [
    String.raw`EBUSY: resource busy, open 'C:\Users\张 三\文档\年度 报告.docx' (1)`,
    "EBUSY: resource busy, open '[PATH]' (1)",
  ],
  ['open "/Users/张 三/年度 报告.docx" failed', 'open "[PATH]" failed'],
  [String.raw`cannot copy C:\Users\张 三\a.txt to D:\b.txt today`, "cannot copy [PATH] to [PATH] today"],
  ["open /Users/li/Library/Application Support/Lumaro/a.txt failed", "open [PATH] failed"],
  ['{"error":"/tmp/a.txt: No such file"}', '{"error":"[PATH] No such file"}'],
  ["open /tmp/a.txt and/or 'b'", "open [PATH] and/or 'b'"],
])("%j is redacted to %j", (text, shown) => expect(redactSensitiveText(text)).toBe(shown));
