/** Controls the slides editor like a person. */
import { readFileSync } from "node:fs";
import type { Frame, Locator, Page } from "playwright-core";
import type { SlidesPageGlobals } from "../../pptx-runtime/contract/index.ts";
import { unzipParts } from "../../pptx-runtime/testing/index.ts";
import type { Home, Program, ProgramOptions } from "./program.ts";
import { until } from "./waiting.ts";
import { pointAt, resizeWindow } from "./window.ts";

/** A point in pixels of the slide, which is 960 pixels wide. */
export type SlidePoint = readonly [x: number, y: number];

const SLIDE_WIDTH = 960;
/** This place is beside the slide, where the pointer changes nothing. */
export const BESIDE_SLIDE: SlidePoint = [-4, -4];
/** Matches keys that reach the page through the main process, so that later keys can overtake them. */
const MENU_KEY = /^(Control|Meta|ControlOrMeta)\+([opszyxcv]|Shift\+[opszyx])$/;
const joined = new WeakSet<Page>();

export function startSlides(home: Home, { args, env }: ProgramOptions = {}): Promise<Program> {
  return home.start({ args, env: { QUORVEL_PPTX_STANDALONE: "1", QUORVEL_PPTX_STANDALONE_NO_PICKER: "1", ...env } });
}

/** Starts the program with a presentation, and waits until it is shown. */
export async function openDeck(home: Home, deck: Uint8Array, env?: NodeJS.ProcessEnv): Promise<SlidesEditor> {
  const path = home.write("deck.pptx", deck);
  return nextEditor(await startSlides(home, { args: [path], env }), path);
}

/** The first window with a slides page that no earlier call has returned. */
export async function nextSlidesPage(program: Program): Promise<{ window: Page; page: Frame }> {
  const found = await until("a window with the slides page", () =>
    program.windows
      .filter((window) => !joined.has(window))
      .flatMap((window) =>
        window
          .mainFrame()
          .childFrames()
          .map((page) => ({ window, page })),
      )
      .find(({ window, page }) => !window.url().includes("//127.0.0.1:1/") && page.url().includes("index.html")),
  );
  joined.add(found.window);
  return found;
}

export async function nextEditor(program: Program, path: string): Promise<SlidesEditor> {
  const { window, page } = await nextSlidesPage(program);
  await resizeWindow(window, 1440, 900);
  const editor = new SlidesEditor(program, window, page, path);
  await editor.stage.waitFor();
  const question = window.locator("dialog[open]").first();
  await until(
    "the pointer over the new editor, or a question above it",
    async () => (await question.isVisible()) || (await editor.reach(BESIDE_SLIDE)),
  );
  return editor;
}

export class SlidesEditor {
  constructor(
    readonly program: Program,
    /** The window, for mouse, keyboard, screenshots and dialogs. */
    readonly window: Page,
    /** The frame with the editor's page. */
    readonly page: Frame,
    readonly path: string,
  ) {}

  /** The element that exactly covers the slide. */
  get stage(): Locator {
    return this.page.getByTestId("stage");
  }

  /** A button of the ribbon, the status bar, a pane or a dialog. */
  button(name: string): Locator {
    return this.page.getByRole("button", { name, exact: true }).first();
  }

  async tab(name: string): Promise<void> {
    await this.answered();
    const tab = this.page.getByRole("tab", { name, exact: true }).first();
    await pointAt(tab);
    await tab.click();
  }

  /** Chooses an item of the open menu, through its submenus. */
  async choose(...names: string[]): Promise<void> {
    for (const name of names) await this.page.getByRole("menu").last().getByText(name, { exact: true }).click();
  }

  async press(...keys: string[]): Promise<void> {
    for (const key of keys) {
      await this.hasKeys();
      await (MENU_KEY.test(key) ? this.#pressMenuKey(key) : this.window.keyboard.press(key));
    }
  }

  /** Waits until the editor receives the keyboard input. It takes a moment after it was shown or a question answered. */
  async hasKeys(): Promise<void> {
    await until("the keys in the editor", () => this.page.evaluate<boolean>("document.hasFocus()"));
  }

  async #pressMenuKey(key: string): Promise<void> {
    const command = await this.page.evaluateHandle<{ hasArrived: boolean }>(`{
      const command = { hasArrived: false };
      const stop = slidesApi.onMenuCommand(() => { command.hasArrived = true; stop(); });
      command;
    }`);
    await this.window.keyboard.press(key);
    await until(`the command of ${key}`, () => command.evaluate(({ hasArrived }) => hasArrived));
  }

  async type(text: string): Promise<void> {
    await this.hasKeys();
    await this.window.keyboard.type(text);
  }

  async onScreen([x, y]: SlidePoint): Promise<[number, number]> {
    const box = await until("the stage", async () => (await this.stage.boundingBox()) ?? undefined);
    return [box.x + (x * box.width) / SLIDE_WIDTH, box.y + (y * box.width) / SLIDE_WIDTH];
  }

  /** Waits until the last edit is visible, as a person does before clicking something. */
  answered(): Promise<void> {
    return this.page.locator("body[data-editing]").waitFor({ state: "detached" });
  }

  async click(at: SlidePoint, options?: Parameters<Page["mouse"]["click"]>[2]): Promise<void> {
    await this.window.mouse.click(...(await this.#aim(at)), options);
    await this.answered();
  }

  async drag(from: SlidePoint, to: SlidePoint): Promise<void> {
    const { mouse } = this.window;
    await this.#aim(from);
    await mouse.down();
    await mouse.move(...(await this.onScreen(to)), { steps: 5 });
    await mouse.up();
    await this.answered();
  }

  async #aim(at: SlidePoint): Promise<[number, number]> {
    await this.answered();
    return this.pointAt(at);
  }

  /** Moves the pointer to a place on the slide, and returns it in coordinates of the window. */
  pointAt(at: SlidePoint): Promise<[number, number]> {
    return until("the pointer over the editor", () => this.reach(at));
  }

  /** Does the same once. Returns false if the browser still sends the pointer's events to the page below. */
  async reach(at: SlidePoint): Promise<[number, number] | false> {
    const place = await this.onScreen(at);
    await this.window.mouse.move(...place);
    return (await this.page.evaluate<boolean>(`document.documentElement.matches(":hover")`)) && place;
  }

  /** Runs a function in the page with access to the bridge. */
  ask<Answer, Arg = undefined>(
    question: (bridge: SlidesPageGlobals, arg: Arg) => Answer,
    arg?: Arg,
  ): Promise<Awaited<Answer>> {
    return this.page.evaluate(`((__name) => (${question})(window, ${JSON.stringify(arg)}))((named) => named)`);
  }

  /** Saves with the keyboard, and returns a function that reads the parts of the file as text. */
  async save(): Promise<(part: string) => string> {
    // The status bar shows the last save until there is another message, and the new one may disappear quickly. So this
    // observes its changes.
    const status = await this.page.evaluateHandle<{ saysSaved: boolean }>(`{
      const seen = { saysSaved: false };
      const line = document.querySelector("[data-testid=status]");
      new MutationObserver(() => { seen.saysSaved ||= line.textContent === "已保存"; })
        .observe(line, { childList: true, characterData: true, subtree: true });
      seen;
    }`);
    await this.press("ControlOrMeta+s");
    await until("the save", () => status.evaluate(({ saysSaved }) => saysSaved));
    return this.partsOnDisk();
  }

  partsOnDisk(): (part: string) => string {
    const parts = unzipParts(readFileSync(this.path));
    return (part) => Buffer.from(parts.get(part) ?? []).toString();
  }
}
