/** Measures the time from the choice of a path to the finished PDF, and compares it with LibreOffice. */
import "../../scripts/prepare.mjs";
import { execFile, spawnSync } from "node:child_process";
import { existsSync } from "node:fs";
import { pathToFileURL } from "node:url";
import { promisify } from "node:util";
import { printRatio, sideBySide } from "../../scripts/measure.ts";
import { Home, openDeck, pickPath, until } from "../driver/index.ts";
import { sampleDeck } from "../screens/sample-deck.ts";

const SLIDES = 50;

async function measure(home: Home): Promise<void> {
  const editor = await openDeck(home, sampleDeck(SLIDES));
  const profile = `-env:UserInstallation=${pathToFileURL(home.path("profile"))}`;
  const converting = [profile, "--headless", "--convert-to", "pdf", "--outdir", home.path("converted"), editor.path];
  let round = 0;
  const { ours, theirs } = await sideBySide(3, {
    async openPicker() {
      await editor.button("文件").click();
      await editor.choose("导出为 PDF…");
      await editor.window.getByRole("dialog").waitFor();
    },
    async ours() {
      const name = `export-${++round}.pdf`;
      await pickPath(editor.window, home.path(name));
      // `until` is used here, since a locator would check less and less often.
      await until("the PDF", () => existsSync(home.path(name)));
    },
    theirs: () => promisify(execFile)("soffice", converting),
  });
  printRatio(`PDF export of ${SLIDES} slides`, ours, "LibreOffice", theirs);
}

if (!spawnSync("soffice", ["--version"]).error) {
  const home = new Home();
  await measure(home).finally(() => home.remove());
}
