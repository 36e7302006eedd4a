import { expect, test } from "vitest";
import { buildDeck, shapeXml } from "../../pptx-runtime/testing/index.ts";
import { openDeck } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";
import { withSwitches } from "./displays.ts";

test.skipIf(process.platform === "win32")("a recording of the screen goes on the slide, for any player", async () => {
  const someScreen = ["--use-fake-ui-for-media-stream", "--use-fake-device-for-media-stream"];
  const deck = buildDeck({ slides: [shapeXml({ text: "Steps" })] });
  const home = testHome();
  const editor = await openDeck(home, deck, await withSwitches(home, ...someScreen));
  await editor.tab("插入");
  await editor.button("屏幕录制").click();
  const stop = editor.button("停止并插入");
  await stop.waitFor();
  // Nothing has to wait for the end of a recording.
  await editor.page.getByLabel("演讲者备注").fill("先讲结论");
  expect((await editor.save())("ppt/notesSlides/notesSlide1.xml")).toContain("先讲结论");
  await stop.click();
  await editor.page.getByText("已插入屏幕录制").waitFor();
  const part = await editor.save();
  const [, video = ""] = /video" Target="\.\.\/([^"]+\.mp4)"/.exec(part("ppt/slides/_rels/slide1.xml.rels")) ?? [];
  expect(part(`ppt/${video}`)).toContain("avc1");
  // Some players show only the first fragment of a video that has several.
  expect(part(`ppt/${video}`)).not.toContain("mvex");
});
