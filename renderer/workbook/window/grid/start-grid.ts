import { LifecycleService, LifecycleStages, LocaleType } from "@univerjs/core";
import { TriggerCalculationController } from "@univerjs/sheets-formula";
import { defaultTheme, type Theme } from "@univerjs/themes";
import { IDialogService } from "@univerjs/ui";
import { ReplaySubject } from "rxjs";
import { createGridRuntime, drawTextsAnew, fitCanvases, type GridRuntime } from "../../grid/index.ts";
import { drawCellFaces } from "./cell-faces.ts";
import { locales } from "./locales.ts";
import { nameGridButtons } from "./name-buttons.ts";
import { cellsPreset, toolsPreset } from "./presets.ts";
import "./grid.css";

/** What the grid draws on its canvases. Its menus and tabs take the page's tokens: see `grid.css`. */
const gridTheme: Theme = {
  ...defaultTheme,
  primary: { ...defaultTheme.primary, 500: "#1476FF", 600: "#1476FF", 700: "#0B62DB" },
};

export function startGrid(container: HTMLElement): GridRuntime {
  drawCellFaces(() => drawTextsAnew(runtime));
  nameGridButtons(container);
  const runtime: GridRuntime = createGridRuntime({
    presets: [cellsPreset(container), toolsPreset],
    locale: LocaleType.ZH_CN,
    locales,
    theme: gridTheme,
  });
  followSize(runtime, container);
  listenAtOnce(runtime);
  keepEarlyDialogs(runtime);
  return runtime;
}

function followSize(runtime: GridRuntime, container: HTMLElement): void {
  let frame = 0;
  new ResizeObserver(() => {
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(() => fitCanvases(runtime));
  }).observe(container);
}

/**
 * The grid would hear of changes to formulas only a moment after its first workbook is there, and what an agent has written
 * by then would stay without results. Of its fill handle, and of more, it would hear three seconds after that.
 */
function listenAtOnce({ univer }: GridRuntime): void {
  const injector = univer.__getInjector();
  const lifecycle = injector.get(LifecycleService);
  const when = (stage: LifecycleStages, begin: () => void) => void lifecycle.onStage(stage).then(begin, () => {});
  when(LifecycleStages.Ready, () => injector.get(TriggerCalculationController));
  when(LifecycleStages.Rendered, () => {
    lifecycle.stage = LifecycleStages.Steady;
  });
}

/** What shows the grid's dialogs may still be on its way when one is opened, and would never hear of it. */
function keepEarlyDialogs({ univer }: GridRuntime): void {
  const service = univer.__getInjector().get(IDialogService);
  const dialogs$ = new ReplaySubject<Parameters<typeof service.open>[0][]>(1);
  service.getDialogs$().subscribe(dialogs$);
  service.getDialogs$ = () => dialogs$;
}
