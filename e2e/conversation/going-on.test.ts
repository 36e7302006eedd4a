import { test } from "vitest";
import { answerDialog, editorInPanel, sidebarOf, startLauncher } from "../driver/index.ts";
import { checkpointed, deckSaying, homeWithoutAutosave, setText } from "../slides-host/behind-the-page.ts";

test("after a crash a deck's changes are offered in the main window, and the deck is among the recent ones", async () => {
  const home = homeWithoutAutosave();
  const crashing = await startLauncher(home, { args: [home.write("季报.pptx", deckSaying("Original"))] });
  const editor = await editorInPanel(crashing, "季报.pptx");
  await setText(editor, "Changed");
  await checkpointed(editor, 1);
  await crashing.program.kill();

  const launcher = await startLauncher(home);
  await answerDialog(launcher.window, "放弃");
  await sidebarOf(launcher.page).getByRole("link", { name: "文档" }).click();
  const recent = launcher.page.getByRole("region", { name: "最近使用" });
  await recent.getByRole("button", { name: "季报" }).click();
  await editorInPanel(launcher, "季报.pptx");
});
