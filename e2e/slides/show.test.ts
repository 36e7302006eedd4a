import { chmodSync } from "node:fs";
import { findBrowser } from "@quorvel/desktop";
import { expect, test } from "vitest";
import { buildDeck, shapeXml } from "../../pptx-runtime/testing/index.ts";
import { openDeck } from "../driver/index.ts";
import { nextSlidesPage } from "../driver/slides.ts";
import { testHome } from "../driver/test-home.ts";
import { AT, formatDeck } from "./format-deck.ts";

test("what the ribbon sets is saved, and plays forward and back", async () => {
  const editor = await openDeck(testHome(), formatDeck());
  const { page } = editor;
  await editor.click(AT.second);
  await editor.tab("动画");
  await page.getByRole("option", { name: "飞入" }).click();
  await page.getByRole("button", { name: "单击结束预览" }).waitFor();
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
  await editor.press("Delete", "Escape");
  await page.getByTestId("projection").waitFor({ state: "detached" });
  expect(await editor.ask(({ slidesApi }) => slidesApi.isDirty())).toBe(false);
});

test.skipIf(process.platform === "win32")("an audience follows position, ink and the black screen", async () => {
  const home = testHome();
  const script = `#!/bin/sh\nexec "${await findBrowser()}" "--screen-info={0,0 1920x1080}{1920,0 1280x720}" "$@"\n`;
  const browser = home.write("two-displays.sh", script);
  chmodSync(browser, 0o755);
  const slides = ["一", "二", "三"].map((text) => shapeXml({ text }));
  const editor = await openDeck(home, buildDeck({ slides }), { QUORVEL_BROWSER: browser });
  await editor.ask(({ slidesApi }) => slidesApi.setSlideHidden({ slideIndex: 1, hidden: true }));
  await editor.tab("幻灯片放映");
  await editor.button("演示者视图").click();
  const audience = await nextSlidesPage(editor.program);
  await audience.page.locator('[data-position="0/0"]').waitFor();
  await audience.page.getByTestId("projection").click();
  await audience.page.locator('[data-position="2/0"]').waitFor();
  await editor.page.getByRole("dialog").getByRole("button", { name: "笔", exact: true }).click();
  await editor.page.getByTestId("projection").click();
  await audience.page.locator("svg path").waitFor({ state: "attached" });
  await editor.press("b");
  await audience.page.getByTestId("curtain").waitFor();
  await editor.button("结束放映").click();
  await expect.poll(() => audience.window.isClosed()).toBe(true);
});
