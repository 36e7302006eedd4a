/**
 * Compares an editor beside the conversation with one in a window: it should open as quickly, and be much quicker to
 * show again.
 */
import "../../scripts/prepare.mjs";
import { printRatio, time } from "../../scripts/measure.ts";
import { Home, nextEditor, pickPath, startLauncher, until } from "../driver/index.ts";
import { largeDeck } from "../slides-host/large-deck.ts";
import { ShellPage } from "./shell-page.ts";

const ROUNDS = 4;
const DECK = largeDeck(10);

/** The shortest time from the choice of a file to the first slide. */
async function bestOpen(mode: string, then?: (shell: ShellPage) => Promise<void>): Promise<number> {
  const home = new Home();
  try {
    const launcher = await startLauncher(home, { env: { QUORVEL_PPTX_SURFACE_MODE: mode } });
    const shell = new ShellPage(launcher);
    if (mode === "native-view") await shell.replacePage();
    const times: number[] = [];
    for (let round = 0; round < ROUNDS; round++) {
      const path = home.write(`${round}.pptx`, DECK);
      const picking = launcher.invoke({ channel: "pptx.open" });
      const picker = await until("the picker", async () => {
        for (const window of launcher.program.windows) if (await window.getByRole("dialog").isVisible()) return window;
      });
      await pickPath(picker, path);
      times.push(await time(() => (mode === "native-view" ? shell.showNew(path) : nextEditor(launcher.program, path))));
      await picking;
    }
    await then?.(shell);
    return Math.min(...times);
  } finally {
    await home.remove();
  }
}

const switches: number[] = [];
const inWindow = await bestOpen("native-window");
const inSurface = await bestOpen("native-view", async (shell) => {
  for (let round = 0; round < ROUNDS - 1; round++) {
    const surface = await shell.surface(`${round}.pptx`, "inactive-hidden");
    const view = shell.launcher.window.frames().filter((frame) => frame.url().includes("/slides/"))[round];
    const drawn = () => view?.evaluate("new Promise((drawn) => requestAnimationFrame(() => setTimeout(drawn)))");
    switches.push(await time(() => shell.ask({ kind: "activate", surface }).then(drawn)));
  }
});
printRatio("opening a surface", inSurface, "opening a window", inWindow);
printRatio("switching to a resident one", Math.min(...switches), "opening a window", inWindow);
