import { LocaleType } from "@univerjs/core";
import { createGridRuntime, type GridRuntime } from "../../grid/index.ts";
import { drawCellFaces } from "./cell-faces.ts";
import { locales } from "./locales.ts";
import { nameGridButtons } from "./name-buttons.ts";
import { cellsPreset, toolsPreset } from "./presets.ts";
import { gridTheme } from "./theme.ts";
import "./grid.css";

export function startGrid(container: HTMLElement): GridRuntime {
  drawCellFaces();
  nameGridButtons(container);
  return createGridRuntime({
    presets: [cellsPreset(container), toolsPreset],
    locale: LocaleType.ZH_CN,
    locales,
    theme: gridTheme,
  });
}
