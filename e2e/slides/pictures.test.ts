import { randomBytes } from "node:crypto";
import { createCanvas } from "@napi-rs/canvas";
import { afterAll, expect, test } from "vitest";
import { roundTo } from "../../shared/index.ts";
import { silentWav } from "../conversation/report-samples.ts";
import { pickPath, type SlidePoint, type SlidesEditor } from "../driver/index.ts";
import { endSlides, openNextDeck } from "../driver/next-deck.ts";
import { testHome } from "../driver/test-home.ts";
import { AT, discPng, formatDeck } from "./format-deck.ts";
import { savedDeck, thumbnail } from "./slide-list.ts";

afterAll(endSlides);

const SLIDE = "ppt/slides/slide1.xml";

/** A picture that can hardly be compressed, like a photo. */
function noisePng(width: number, height: number): Buffer {
  const canvas = createCanvas(width, height);
  const ctx = canvas.getContext("2d");
  const pixels = ctx.createImageData(width, height);
  pixels.data.set(randomBytes(pixels.data.length));
  for (let alpha = 3; alpha < pixels.data.length; alpha += 4) pixels.data[alpha] = 255;
  ctx.putImageData(pixels, 0, 0);
  return canvas.toBuffer("image/png");
}

async function dropFiles(editor: SlidesEditor, files: string[], at: SlidePoint): Promise<void> {
  const [x, y] = await editor.onScreen(at);
  const session = await editor.window.context().newCDPSession(editor.window);
  const data = { items: [], files, dragOperationsMask: 1 };
  for (const type of ["dragEnter", "dragOver", "drop"] as const)
    await session.send("Input.dispatchDragEvent", { type, x, y, data });
}

test("a picture can be cropped, made transparent and replaced, and its background removed", async () => {
  const home = testHome();
  const editor = await openNextDeck(formatDeck());
  const status = (text: string) => editor.page.getByTestId("status").getByText(text).waitFor();
  await editor.click(AT.picture);
  await editor.tab("图片格式");
  await editor.button("裁剪").click();
  await editor.drag([561, 300], [721, 300]);
  await editor.press("Escape");
  await editor.button("裁剪").click();
  await editor.drag([879, 300], [799, 300]);
  await editor.press("Enter");
  const crop = /<a:srcRect r="2[45]\d{3}"\/>/;
  expect((await editor.save())(SLIDE)).toMatch(crop);

  await editor.button("删除背景").click();
  await editor.page.getByRole("dialog").getByRole("button", { name: "删除背景" }).click();
  await status("已删除背景");
  await editor.button("透明度").click();
  await editor.choose("30%");
  const part = await editor.save();
  expect(part(SLIDE)).toMatch(crop);
  expect(part(SLIDE)).toContain('amt="70000"');
  expect(part("ppt/slides/_rels/slide1.xml.rels")).not.toContain("image1.png");

  const chooser = editor.window.waitForEvent("filechooser");
  await editor.button("更改图片").click();
  await (await chooser).setFiles(home.write("tall.png", discPng(100, 200)));
  await status("已更改图片");
  expect((await editor.save())(SLIDE)).toContain('<a:ext cx="1270000" cy="2540000"/>');
});

test("a picture that is inserted from a file is selected, so that Delete removes it and not the notes", async () => {
  const home = testHome();
  const editor = await openNextDeck(formatDeck());
  const notes = editor.page.getByLabel("演讲者备注");
  await notes.click();
  await editor.type("先讲结论");
  await editor.tab("插入");
  await editor.button("图片").click();
  await pickPath(editor.window, home.write("disc.png", discPng(300, 200)));
  await editor.page.getByRole("tab", { name: "图片格式" }).waitFor();
  const slide = (await editor.save())(SLIDE);
  expect(slide.match(/<p:pic>/g)).toHaveLength(2);
  expect(slide).toContain('<a:ext cx="3810000" cy="2540000"/>');
  await editor.press("Delete");
  await expect.poll(async () => (await editor.save())(SLIDE).match(/<p:pic>/g)?.length).toBe(1);
  expect(await notes.inputValue()).toBe("先讲结论");
});

test("a photo that is too large for one message can be dropped and pasted, and keeps its proportions", async () => {
  const home = testHome();
  const editor = await openNextDeck(formatDeck());
  const heights = async () => {
    const pictures = (await editor.save())(SLIDE).match(/<p:pic>.*?<\/p:pic>/gs) ?? [];
    return pictures.slice(1).map((xml) => {
      const [, cx, cy] = /<a:ext cx="(\d+)" cy="(\d+)"/.exec(xml) ?? [];
      return roundTo(Number(cy) / Number(cx), 2);
    });
  };
  await dropFiles(editor, [home.write("dropped.png", noisePng(1500, 3000))], [700, 100]);
  await editor.page.getByRole("tab", { name: "图片格式" }).waitFor();
  expect(await heights()).toEqual([2]);

  await editor.window.evaluate(async () => {
    const canvas = new OffscreenCanvas(1600, 4000);
    const pixels = new ImageData(canvas.width, canvas.height);
    for (let at = 0; at < pixels.data.length; at++) pixels.data[at] = at % 4 === 3 ? 255 : 256 * Math.random();
    canvas.getContext("2d")?.putImageData(pixels, 0, 0);
    await navigator.clipboard.write([new ClipboardItem({ "image/png": canvas.convertToBlob() })]);
  });
  await editor.press("ControlOrMeta+v");
  await expect.poll(heights).toEqual([2, 2.5]);
});

test("photos that are dropped together are all inserted on that slide, even if another is selected meanwhile", async () => {
  const home = testHome();
  const editor = await openNextDeck(formatDeck());
  const photos = Array.from({ length: 6 }, (_, index) => home.write(`${index}.png`, noisePng(600, 400)));
  await dropFiles(editor, photos, [700, 100]);
  await thumbnail(editor, 2).click();
  const pictures = async () => (await savedDeck(editor)).slides.map(({ xml }) => xml.split("<p:pic>").length - 1);
  await expect.poll(pictures).toEqual([7, 0]);
});

test("a sound comes from a file, and is saved with the slide", async () => {
  const home = testHome();
  const editor = await openNextDeck(formatDeck());
  await editor.tab("插入");
  await editor.button("音频").click();
  await pickPath(editor.window, home.write("晨曲.wav", silentWav()));
  await editor.page.getByRole("tab", { name: "图片格式" }).waitFor();
  const part = await editor.save();
  expect(part(SLIDE)).toMatch(/name="晨曲.wav".*<a:audioFile /s);
  expect(part("ppt/slides/_rels/slide1.xml.rels")).toMatch(/media\/media\d+\.wav/);
});

test("a dropped picture, an icon and a slide zoom with its link are inserted", async () => {
  const home = testHome();
  const editor = await openNextDeck(formatDeck());
  const { page } = editor;
  await dropFiles(editor, [home.write("dropped.png", discPng(100, 50))], [700, 100]);
  await page.getByRole("tab", { name: "图片格式" }).waitFor();

  await editor.tab("插入");
  await editor.button("图标").click();
  await page.getByLabel("搜索图标").fill("rocket");
  await page.getByRole("option", { name: "火箭" }).dblclick();
  // The icon isn't there yet, but the next keys are meant for it.
  await editor.window.keyboard.press("ControlOrMeta+d");
  await editor.answered();
  await page.getByTestId("status").getByText("已插入图标").waitFor();
  await editor.button("幻灯片缩放定位").click();
  await page.getByRole("dialog").getByRole("option", { name: "幻灯片 2" }).dblclick();

  const xml = (await editor.save())(SLIDE);
  expect(xml.match(/<p:pic>/g)).toHaveLength(4);
  expect(xml.match(/name="Icon 火箭"/g)).toHaveLength(2);
  for (const mark of ['cx="1270000" cy="635000"', 'name="Icon 火箭"', "转到第 2 页", "hlinksldjump"])
    expect(xml).toContain(mark);
});
