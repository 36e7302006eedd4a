import { decode } from "fast-png";
import { expect, test } from "vitest";
import { openedDeck } from "./behind-the-page.ts";
import { largeDeck } from "./large-deck.ts";

test("two hundred slides on one large background open, and an edit and its undo are seen", async () => {
  const { home, editor } = await openedDeck(largeDeck(200));
  const seen = async () => {
    const [x, y] = await editor.onScreen([200, 200]);
    const [red = 0, green = 0] = decode(await editor.window.screenshot({ clip: { x, y, width: 1, height: 1 } })).data;
    if (red > 240 && green < 16) return "square";
    return red < 80 && green > 180 ? "background" : "neither";
  };
  await expect.poll(seen).toBe("square");
  await editor.click([200, 200]);
  await editor.press("Delete");
  await expect.poll(seen).toBe("background");
  await editor.press("ControlOrMeta+z");
  await expect.poll(seen).toBe("square");
  expect(home.log).not.toMatch(/\| (ERROR|WARN) \|/);
});
