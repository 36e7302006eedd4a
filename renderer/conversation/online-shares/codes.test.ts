import { encode } from "uqr";
import { afterEach, expect, test, vi } from "vitest";
import { decodeMiniProgramCode, rasterizeQrSvg } from "./pictures.ts";
import { copyPngImage, savePngImage } from "./png-transfer.ts";
import { buildShareQrSvg } from "./qr-svg.ts";

const PNG_BASE64 = "iVBORw0KGgoAAQ==";
const png = new Blob([Buffer.from(PNG_BASE64, "base64")], { type: "image/png" });
const { signal } = new AbortController();

afterEach(() => void vi.unstubAllGlobals());

test("the painted squares form the pattern of the code", () => {
  const text = "https://example.com/s/季度汇报";
  const { data } = encode(text, { ecc: "H", border: 0 });
  const painted = data.map((row) => row.map(() => false));
  const group = /<g .*<\/g>/.exec(buildShareQrSvg(text))?.[0] ?? "";
  for (const [rect, ...numbers] of group.matchAll(/<rect x="(\d+)" y="(\d+)" width="(\d+)"[^>]*/g)) {
    const [x = 0, y = 0, side = 0] = numbers.map(Number);
    for (const row of painted.slice(y, y + side)) row.fill(!rect.includes("#fff"), x, x + side);
  }
  expect(painted).toEqual(data);
});

test("the address of an overlay is escaped in its attribute", () => {
  expect(buildShareQrSvg("a", '"/><script>')).toContain('href="&#34;/>&#60;script>"');
});

test.each([PNG_BASE64, `data:image/png;base64,${PNG_BASE64}`])("the code %s is a PNG as it is", async (code) => {
  const decoded = await decodeMiniProgramCode(code, signal);
  expect([await decoded.png.arrayBuffer(), decoded.preview]).toEqual([await png.arrayBuffer(), undefined]);
});

test.each(["iVBORw0K\nGgoAAQ==", "", "iVBOR", "data:image/gif;base64,R0lG"])("%j is no code", async (code) => {
  await expect(decodeMiniProgramCode(code, signal)).rejects.toThrow("微信码不可用");
});

test("an aborted signal stops drawing a code", async () => {
  for (const step of [decodeMiniProgramCode, rasterizeQrSvg]) {
    await expect(step(PNG_BASE64, AbortSignal.abort())).rejects.toMatchObject({ name: "AbortError" });
  }
});

test("a picture is saved and copied by the desktop, whose answer is passed on", async () => {
  const invoke = vi.fn().mockResolvedValue({ ok: true, data: { cancelled: true } });
  vi.stubGlobal("quorvelDesktop", { invoke });
  expect(await savePngImage(png, "码.png")).toBe(false);
  expect(invoke.mock.lastCall?.[0].payload).toEqual({
    dataUrl: `data:image/png;base64,${PNG_BASE64}`,
    filename: "码.png",
  });
  invoke.mockResolvedValue({ ok: false, code: "INVALID", message: "需要有效的 PNG 图片" });
  await expect(copyPngImage(png)).rejects.toThrow("需要有效的 PNG 图片");
});

test("in a browser, saving can be unsupported, cancelled or fail, and then leaves no file", async () => {
  await expect(savePngImage(png, "a.png")).rejects.toThrow("当前环境不支持确认文件保存结果");
  vi.stubGlobal("showSaveFilePicker", () => Promise.reject(new DOMException("", "AbortError")));
  expect(await savePngImage(png, "a.png")).toBe(false);
  const file = { write: () => Promise.reject(new Error("full")), abort: vi.fn().mockRejectedValue(new Error("gone")) };
  vi.stubGlobal("showSaveFilePicker", async () => ({ createWritable: async () => file }));
  await expect(savePngImage(png, "a.png")).rejects.toThrow("full");
  expect(file.abort).toHaveBeenCalled();
});
