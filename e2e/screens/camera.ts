/** Takes screenshots, and checks each screen with axe-core. */
import { join } from "node:path";
import axe from "axe-core";
import type { Frame, Page } from "playwright-core";
import { changeSetting, type Home, resizeWindow } from "../driver/index.ts";

/** What a `*.walk.ts` file exports as `walk`. */
export type Walk = (home: Home, camera: Camera) => Promise<void>;

interface Screen {
  readonly window: Page;
  readonly page: Frame;
}

/**
 * The rules don't apply to focus guards: these can be focused but pass the focus on at once, which axe-core can't know.
 */
const SCOPE = { exclude: ["[data-base-ui-focus-guard]"] };
const RULES = { runOnly: ["wcag2a", "wcag2aa", "wcag21a", "wcag21aa"] };

/**
 * Waits for the end of all transitions. After a change of the window or the theme, they only begin in the next frame.
 */
const SETTLED = `(async () => {
  const drawn = () => new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));
  await drawn();
  const short = document.getAnimations()
    .filter((animation) => animation.playState === "running" && animation.effect.getComputedTiming().endTime < 1000);
  await Promise.allSettled(short.map((animation) => animation.finished));
  await drawn();
})()`;

type SetTheme = (screen: Screen, theme: "dark" | "light") => Promise<void>;

const bySystem: SetTheme = ({ window }, colorScheme) => window.emulateMedia({ colorScheme });

/** Changes the theme in the settings, since the conversation page doesn't use the system's theme. */
export const bySettings: SetTheme = ({ page }, theme) =>
  changeSetting(page, "主题", theme === "dark" ? "深色" : "商务");

export class Camera {
  readonly problems: string[] = [];

  constructor(
    readonly folder: string,
    readonly walkName: string,
  ) {}

  async take({ window, page }: Screen, name: string): Promise<void> {
    const fileName = `${this.walkName}-${name}.png`;
    await page.evaluate(SETTLED);
    await window.screenshot({ path: join(this.folder, fileName), caret: "initial" });
    console.log(fileName);
    await page.evaluate(`void (globalThis.axe ?? (() => { ${axe.source} })())`);
    const { violations } = await page.evaluate<axe.AxeResults>(
      `axe.run(${JSON.stringify(SCOPE)}, ${JSON.stringify(RULES)})`,
    );
    for (const { help, nodes } of violations)
      this.problems.push(`${fileName}: ${help}: ${nodes[0]?.html.slice(0, 200)}`);
  }

  /** Takes a screenshot of a main screen, and others of it in the dark theme and in a small window. */
  async takeMain(screen: Screen, name: string, setTheme = bySystem): Promise<void> {
    await this.take(screen, name);
    await setTheme(screen, "dark");
    await screen.page.locator("html[data-ui-theme=dark]").waitFor();
    await this.take(screen, `${name}-dark`);
    await setTheme(screen, "light");
    await resizeWindow(screen.window, 800, 640);
    await this.take(screen, `${name}-small`);
    await resizeWindow(screen.window, 1440, 900);
  }
}
