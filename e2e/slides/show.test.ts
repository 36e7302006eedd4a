import { chmodSync, readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { type Box, buildDeck, shapeXml, solidFillXml } from "../../pptx-runtime/testing/index.ts";
import { EMU_PER_PT } from "../../shared/index.ts";
import { silentWav } from "../conversation/report-samples.ts";
import {
  nextEditor,
  nextSlidesPage,
  openDeck,
  pointAt,
  type SlidePoint,
  type SlidesEditor,
  shownInPassing,
} from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";
import { withDisplays } from "./displays.ts";
import { AT, discPng, formatDeck } from "./format-deck.ts";
import { thumbnail } from "./slide-list.ts";

const square = (x: number, y: number, side: number): Box => [
  x * EMU_PER_PT,
  y * EMU_PER_PT,
  side * EMU_PER_PT,
  side * EMU_PER_PT,
];

function reaches({ page }: Pick<SlidesEditor, "page">, position: string): Promise<void> {
  return page.locator(`[data-position="${position}"][aria-busy=false] canvas`).waitFor();
}

async function clickInShow({ page, window }: SlidesEditor, [x, y]: SlidePoint): Promise<void> {
  await pointAt(page.getByTestId("projection"));
  const box = await page.getByTestId("projection").locator("canvas").boundingBox();
  if (box) await window.mouse.click(box.x + (x * box.width) / 960, box.y + (y * box.width) / 960);
}

test("an animation and a transition from the ribbon are saved, and played forward and back in the show", async () => {
  const editor = await openDeck(testHome(), formatDeck());
  const { page } = editor;
  await editor.click(AT.second);
  await editor.tab("动画");
  await shownInPassing(page, "button", "单击结束预览", () => page.getByRole("option", { name: "飞入" }).click());
  await editor.tab("切换");
  await page.getByRole("option", { name: "推入" }).click();
  await page.getByText("切换效果：推入").waitFor();
  await editor.button("应用到全部").click();
  await page.getByText("已将切换效果应用到全部幻灯片").waitFor();
  const part = await editor.save();
  expect(part("ppt/slides/slide1.xml")).toContain('presetClass="entr"');
  expect(part("ppt/slides/slide2.xml")).toContain("<p:push");

  await editor.press("F5");
  await page.locator('[data-position="0/0"]').waitFor();
  for (const [key, position] of Object.entries({
    Space: "0/1",
    ArrowRight: "1/0",
    ArrowLeft: "0/1",
    Backspace: "0/0",
  })) {
    await editor.press(key);
    await page.locator(`[data-position="${position}"]`).waitFor();
  }
  for (const [key, tool] of [
    ["ControlOrMeta+p", "笔"],
    ["ControlOrMeta+l", "激光笔"],
  ] as const) {
    await editor.press(key);
    await page.getByRole("button", { name: tool, exact: true, pressed: true }).waitFor();
  }
  await editor.press("ControlOrMeta+a");
  await page.getByRole("button", { name: "激光笔", exact: true, pressed: false }).waitFor();
  await editor.press("Delete", "Escape");
  await page.getByTestId("projection").waitFor({ state: "detached" });
  expect(await editor.ask(({ slidesApi }) => slidesApi.isDirty())).toBe(false);
});

test.skipIf(process.platform === "win32")("an audience follows position, ink and the black screen", async () => {
  const home = testHome();
  const slides = ["一", "二", "三"].map((text) => shapeXml({ text }));
  const editor = await openDeck(
    home,
    buildDeck({ slides }),
    await withDisplays(home, "{0,0 1920x1080}{1920,0 1280x720}"),
  );
  await editor.ask(({ slidesApi }) => slidesApi.setSlideHidden({ slideIndex: 1, hidden: true }));
  await editor.tab("幻灯片放映");
  await editor.button("演示者视图").click();
  const audience = await nextSlidesPage(editor.program);
  await audience.page.locator('[data-position="0/0"]').waitFor();
  await pointAt(audience.page.getByTestId("projection"));
  await audience.page.getByTestId("projection").click();
  await audience.page.locator('[data-position="2/0"]').waitFor();
  await editor.page.getByRole("dialog").getByRole("button", { name: "笔", exact: true }).click();
  await editor.drag([100, 200], [300, 300]);
  await audience.page.locator('svg path[d*="L"]').waitFor({ state: "attached" });
  // If the pen is active, Escape only switches that off.
  await editor.press("Escape");
  await editor.page.getByRole("button", { name: "笔", exact: true, pressed: false }).waitFor();
  await editor.press("ArrowLeft");
  await audience.page.locator('svg path[d*="L"]').waitFor({ state: "detached" });
  await editor.press("ArrowRight");
  await audience.page.locator('svg path[d*="L"]').waitFor({ state: "attached" });
  await editor.press("b");
  await audience.page.getByTestId("curtain").waitFor();
  await editor.button("交换显示器").click();
  await expect.poll(() => audience.window.evaluate("innerWidth")).toBe(1920);
  await editor.button("结束放映").click();
  await expect.poll(() => audience.window.isClosed()).toBe(true);
});

test.skipIf(process.platform === "win32")("a video plays for the audience as for its presenter", async () => {
  const home = testHome();
  const video =
    '<p:pic><p:nvPicPr><p:cNvPr id="2" name="Clip"/><p:cNvPicPr/><p:nvPr><a:videoFile r:link="rId3"/></p:nvPr></p:nvPicPr>' +
    '<p:blipFill><a:blip r:embed="rId2"/></p:blipFill><p:spPr><a:xfrm><a:off x="0" y="0"/><a:ext cx="5000000" cy="4000000"/>' +
    '</a:xfrm><a:prstGeom prst="rect"/></p:spPr></p:pic>';
  const rels = [
    { id: "rId2", type: "image", target: "../media/poster.png" },
    { id: "rId3", type: "video", target: "../media/clip.mp4" },
  ];
  const parts = { "ppt/media/poster.png": discPng(100, 80), "ppt/media/clip.mp4": silentWav() };
  const play =
    '<p:par><p:cTn id="3" presetID="1" presetClass="mediacall" nodeType="clickEffect"><p:childTnLst>' +
    '<p:cmd type="call" cmd="playFrom(0.0)"><p:cBhvr><p:cTn id="4" dur="60000"/><p:tgtEl><p:spTgt spid="2"/></p:tgtEl>' +
    "</p:cBhvr></p:cmd></p:childTnLst></p:cTn></p:par>";
  const after =
    '<p:timing><p:tnLst><p:par><p:cTn id="1" nodeType="tmRoot"><p:childTnLst><p:seq><p:cTn id="2" nodeType="mainSeq">' +
    `<p:childTnLst>${play}</p:childTnLst></p:cTn></p:seq></p:childTnLst></p:cTn></p:par></p:tnLst></p:timing>`;
  const deck = buildDeck({ slides: [{ shapes: video, rels, after }], parts });
  const editor = await openDeck(home, deck, await withDisplays(home, "{0,0 1920x1080}{1920,0 1280x720}"));
  await editor.tab("幻灯片放映");
  await editor.button("演示者视图").click();
  const audience = await nextSlidesPage(editor.program);
  const [ours, theirs] = [editor.page.locator("video"), audience.page.locator("video")];
  /** Whether it is paused, and in which half of its minute. */
  const state = () => theirs.evaluate((media: HTMLVideoElement) => [media.paused, Math.floor(media.currentTime / 30)]);
  await theirs.waitFor();
  await ours.evaluate((media: HTMLVideoElement) => Object.assign(media, { currentTime: 30 }));
  await expect.poll(state).toEqual([true, 1]);
  await ours.click({ position: { x: 50, y: 50 } });
  await expect.poll(state).toEqual([false, 1]);
  // A click on the audience's video stops it on both displays.
  await pointAt(theirs);
  await theirs.click();
  await expect.poll(state).toEqual([true, 1]);
  await expect.poll(() => ours.evaluate((media: HTMLVideoElement) => media.paused)).toBe(true);
  // After a click on the player's timeline, the keys still belong to the show.
  const { width = 0, height = 0 } = (await ours.boundingBox()) ?? {};
  await ours.click({ position: { x: 0.8 * width, y: height - 15 } });
  await expect.poll(() => theirs.evaluate((media: HTMLVideoElement) => media.currentTime)).toBeGreaterThan(45);
  // In the deck, a click plays the video from its beginning.
  await editor.press("Space");
  await expect.poll(state).toEqual([false, 0]);
  // The pen writes on the video, which goes on playing.
  await editor.press("ControlOrMeta+p");
  await editor.page.getByRole("button", { name: "笔", exact: true, pressed: true }).waitFor();
  const { mouse } = editor.window;
  const box = await ours.boundingBox();
  if (!box) throw new Error("The video is out of sight");
  await mouse.move(box.x + 50, box.y + 50);
  await mouse.down();
  await mouse.move(box.x + 150, box.y + 90, { steps: 4 });
  await mouse.up();
  await audience.page.getByTestId("projection").locator("svg path").waitFor({ state: "attached" });
  expect(await state()).toEqual([false, 0]);
});

test.skipIf(process.platform === "win32")("the audience is back as soon as its display is", async () => {
  const home = testHome();
  const displays = await withDisplays(home, "{0,0 1920x1080}{1920,0 1280x720}");
  const editor = await openDeck(home, buildDeck({ slides: ["一", "二"].map((text) => shapeXml({ text })) }), displays);
  await editor.tab("幻灯片放映");
  await editor.button("演示者视图").click();
  const first = await nextSlidesPage(editor.program);
  await first.page.locator('[data-position="0/0"]').waitFor();
  const session = await editor.window.context().newCDPSession(editor.window);
  const { screenInfos } = await session.send("Emulation.getScreenInfos");
  const screenId = screenInfos.find(({ isPrimary }) => !isPrimary)?.id ?? "";
  await session.send("Emulation.removeScreen", { screenId });
  await expect.poll(() => first.window.isClosed()).toBe(true);
  await editor.press("Space", "w");
  await session.send("Emulation.addScreen", { left: 1920, top: 0, width: 1280, height: 720 });
  const second = await nextSlidesPage(editor.program);
  await second.page.locator('[data-position="1/0"]').waitFor();
  await second.page.locator("[data-testid=curtain][data-white]").waitFor();
  await editor.press("w");
  await second.page.getByTestId("curtain").waitFor({ state: "detached" });
});

test("every effect and transition of the ribbon is read back from the saved file", async () => {
  const shapes = Array.from({ length: 20 }, (_, at) =>
    shapeXml({ id: at + 2, box: square(10 + at * 45, 100, 40), properties: solidFillXml("74A9F7") }),
  );
  const editor = await openDeck(testHome(), buildDeck({ slides: [{ shapes }, ...Array<string>(11).fill("")] }));
  const { page } = editor;
  const timing = (of: SlidesEditor) =>
    of.ask(async ({ slidesApi }) => ({
      effects: (await slidesApi.getAnimations(0)).map(({ effect }) => effect),
      transitions: await Promise.all(Array.from({ length: 12 }, (_, at) => slidesApi.getTransition(at))),
    }));
  await editor.tab("动画");
  await editor.click([30, 120]);
  for (let at = 0; at < 20; at++) {
    await editor.button("添加动画").click();
    await page.getByRole("listbox", { name: "添加动画" }).getByRole("option").nth(at).click();
  }
  // A click that ends a preview also selects an element, as usual.
  await editor.button("预览").click();
  const preview = page.getByRole("button", { name: "单击结束预览" });
  await preview.waitFor();
  await editor.click([900, 500]);
  await preview.waitFor({ state: "detached" });
  await expect.poll(() => editor.button("添加动画").isDisabled()).toBe(true);
  await editor.tab("切换");
  for (let at = 1; at < 12; at++) {
    await thumbnail(editor, at + 1).click();
    await page.getByRole("listbox", { name: "切换到此幻灯片" }).getByRole("option").nth(at).click();
  }
  await page.getByText("切换效果：随机").waitFor();
  const chosen = await timing(editor);
  expect([new Set(chosen.effects).size, new Set(chosen.transitions).size]).toEqual([20, 12]);
  await editor.save();

  const copy = editor.program.home.write("copy.pptx", readFileSync(editor.path));
  editor.program.launchAgain([copy]);
  expect(await timing(await nextEditor(editor.program, copy))).toEqual(chosen);
});

test.skipIf(process.platform !== "linux")(
  "links lead to slides and to the web, and a second show ends the first",
  async () => {
    const home = testHome();
    const opened = home.write("opened", "");
    chmodSync(home.write("bin/xdg-open", `#!/bin/sh\necho "$1" >> "${opened}"\n`), 0o755);
    const run = '<a:p><a:r><a:rPr sz="6000"><a:hlinkClick r:id="rId9"/></a:rPr><a:t>WWW</a:t></a:r></a:p>';
    const shapes = [
      shapeXml({ id: 2, box: square(0, 0, 300), paragraphs: run }),
      shapeXml({ id: 3, box: square(400, 0, 100) }),
    ];
    const rels = [{ id: "rId9", type: "hyperlink", target: "https://example.com/a", external: true }];
    const deck = buildDeck({ slides: [{ shapes, rels }, "", ""] });
    const editor = await openDeck(home, deck, { PATH: `${home.path("bin")}:${process.env.PATH}` });
    await editor.ask(async ({ slidesApi }) => {
      const idAt = async (at: number) => (await slidesApi.getShapeKeys(0))[at]?.sourceId ?? "";
      await slidesApi.setLink({ slideIndex: 0, sourceId: await idAt(0), target: { kind: "slide", slideIndex: 2 } });
      await slidesApi.setLink({
        slideIndex: 0,
        sourceId: await idAt(1),
        target: { kind: "url", url: "ftp://example.com/b" },
      });
      const item = {
        sourceId: await idAt(1),
        effect: "appear",
        trigger: "onClick",
        durationMs: 0,
        delayMs: 0,
      } as const;
      await slidesApi.setAnimations({ slideIndex: 0, items: [item] });
    });
    await editor.hasKeys();
    await editor.press("F5");
    await reaches(editor, "0/0");
    await clickInShow(editor, [60, 40]);
    await expect.poll(() => readFileSync(opened, "utf8")).toBe("https://example.com/a\n");
    // A shape that hasn't appeared yet doesn't act as a link.
    await clickInShow(editor, [450, 50]);
    await reaches(editor, "0/1");
    await clickInShow(editor, [450, 50]);
    await editor.page.getByText("无法打开链接：ftp://example.com/b").waitFor();
    await clickInShow(editor, [150, 250]);
    await reaches(editor, "2/0");

    const path = home.write("second.pptx", deck);
    editor.program.launchAgain([path]);
    const second = await nextEditor(editor.program, path);
    await second.click([800, 400]);
    await second.press("F5");
    await reaches(second, "0/0");
    await editor.page.getByTestId("projection").waitFor({ state: "detached" });
  },
);
