/** Starts the page. It gets language, theme and scale from the host while the browser compiles the grid. */
import { pause } from "../../../shared/index.ts";
import type { WorkbookTheme } from "../../../shared/workbook/index.ts";
import { chooseTheme, closePopups, setLanguage } from "../../ui-kit/index.ts";
import { loadWorkbookFonts } from "../fonts/index.ts";
import { openEarlyField } from "./early-field.ts";
import { firstWorkbook } from "./first-workbook.ts";
import { avoidTakingFocus } from "./own-focus.ts";

const MAX_FONT_WAIT_MS = 3000;

export async function bootSpreadsheetView(): Promise<void> {
  avoidTakingFocus();
  openEarlyField();
  const { workbookHost } = window;
  const hasWorkbook = workbookHost.hasQueuedWorkbook().then(
    (answer) => answer === true,
    () => false,
  );
  // The file is requested now, so that the host reads it while the grid starts.
  void hasWorkbook.then((has) => {
    if (has) firstWorkbook.current = workbookHost.selectWorkbook();
    firstWorkbook.current?.catch(() => {});
  });
  const grid = import("./spreadsheet-view-app.tsx");
  // These fonts are needed first, as the grid measures its headings with them.
  const fonts = loadWorkbookFonts(["Arial", "Calibri", "Aptos", "Aptos Narrow"]).catch(() => {});
  // Each is followed as soon as it is known, since it may change while another one is still awaited.
  const language = workbookHost.getLanguage().catch(() => "zh");
  const theme = workbookHost.getTheme().catch((): WorkbookTheme => "system");
  const scale = workbookHost.getUiScale().catch(() => 1);
  await Promise.all([language.then(followLanguage), theme.then(followTheme), scale.then(followScale)]);
  workbookHost.onChromePressed(closePopups);
  window.addEventListener("blur", closePopups);
  const { showWindow } = await grid;
  await Promise.race([fonts, pause(MAX_FONT_WAIT_MS)]);
  showWindow(hasWorkbook);
}

function followLanguage(first: string): void {
  setLanguage(first);
  window.workbookHost.onLanguageChanged(setLanguage);
}

function followTheme(first: WorkbookTheme): void {
  const systemIsDark = matchMedia("(prefers-color-scheme: dark)");
  let theme = first;
  const show = () =>
    chooseTheme(theme === "dark" || (theme === "system" && systemIsDark.matches) ? "dark" : "business");
  show();
  systemIsDark.addEventListener("change", show);
  window.workbookHost.onThemeChanged((next) => {
    theme = next;
    show();
  });
}

/** Applies the scale to the page's own controls. The zoom of a sheet belongs to the workbook. */
function followScale(first: number): void {
  const apply = (scale: number) => document.documentElement.style.setProperty("--ui-scale", String(scale));
  apply(first);
  window.workbookHost.onUiScaleChanged(apply);
}
