import { afterEach, expect, test, vi } from "vitest";
import { readAiMark } from "./ai-mark.ts";

afterEach(() => void vi.unstubAllGlobals());

test("nothing is exported if it is unknown whether exports need a watermark", async () => {
  vi.stubGlobal("fetch", async () => Response.json({ waterMarkSwitch: true }));
  expect(await readAiMark()).toBe("内容由 AI 生成");
  vi.stubGlobal("fetch", async () => Response.json({ code: "INTERNAL", error: "出错了" }, { status: 500 }));
  await expect(readAiMark()).rejects.toThrow("出错了");
});
