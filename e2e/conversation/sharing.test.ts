import { readFileSync } from "node:fs";
import { decode } from "fast-png";
import { encode } from "uqr";
import { expect, test } from "vitest";
import { editorInPanel, offerShares, panelOf, pickPath, SHARE_URL, startChat, until } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";
import { REVIEW_CALLS } from "../screens/agent-deck.ts";

test("where presentations can be shared, a code leads to the link, and is saved as a picture", async () => {
  const home = testHome();
  const chat = await startChat(home);
  await chat.ask("做个封面", { toolCalls: REVIEW_CALLS.slice(0, 2) }, { text: "好了。" });
  await editorInPanel(chat.launcher, "回顾");
  const shareButton = panelOf(chat.page).getByRole("button", { name: "分享" });
  expect(await shareButton.count()).toBe(0);
  await offerShares(chat);
  await shareButton.click();
  const dialog = chat.page.getByRole("dialog", { name: "分享" });
  await dialog.getByRole("img", { name: "微信小程序码" }).waitFor();
  expect(await dialog.getByLabel("分享链接").inputValue()).toBe(SHARE_URL);

  const path = home.path("code.png");
  await dialog.getByRole("button", { name: "保存图片：扫码查看" }).click();
  await pickPath(chat.window, path);
  const { width, height, data, channels } = await until("the picture", () => decode(readFileSync(path)));
  expect(height).toBe(width);
  const { data: modules, size } = encode(SHARE_URL, { ecc: "H", border: 0 });
  // The margin is a tenth of the side.
  const placeOf = (module: number) => Math.floor(width * (0.1 + (0.8 * (module + 0.5)) / size));
  const drawn = modules.map((row, y) =>
    row.map((_, x) => (data[(placeOf(y) * width + placeOf(x)) * channels] ?? 0) < 128),
  );
  expect(drawn).toEqual(modules);
});
