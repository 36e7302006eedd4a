import { clamp } from "../../../../shared/index.ts";
import { CommandButton, CommandProvider, defineMessages, type RibbonGroup, Slider } from "../../../ui-kit/index.ts";
import { onSelection } from "../../view/index.ts";
import { controlFor, defineAction, defineCommand, send } from "../command.ts";
import { hasWorkbook, type RibbonState, ribbonStore, useRibbon } from "../state.ts";
import styles from "./zoom.module.css";

const t = defineMessages({
  zoom: ["缩放", "Zoom"],
  zoomIn: ["放大", "Zoom In"],
  zoomOut: ["缩小", "Zoom Out"],
  zoomReset: ["100%", "100%"],
});

const ZOOM_STEPS = [50, 67, 75, 80, 90, 100, 110, 125, 150, 175, 200, 250, 300, 400] as const;
const ZOOM_RANGE = { min: 10, max: 400 } as const;

const stepZoom = (step: 1 | -1) =>
  onSelection(({ sheet }) => {
    const now = Math.round(sheet.getZoom() * 100);
    const next = step > 0 ? ZOOM_STEPS.find((one) => one > now) : ZOOM_STEPS.findLast((one) => one < now);
    if (next) sheet.zoom(next / 100);
  });

/** Zooms to a size in percent. */
const zoomTo = defineAction(
  "zoom",
  onSelection(({ sheet }, percent) => {
    const wanted = Number(percent);
    if (wanted) sheet.zoom(clamp(wanted, ZOOM_RANGE.min, ZOOM_RANGE.max) / 100);
  }),
);
const zoomIn = defineCommand("zoom-in", { enabled: hasWorkbook, label: t.zoomIn, icon: "zoomIn", run: stepZoom(1) });
const zoomOut = defineCommand("zoom-out", {
  enabled: hasWorkbook,
  label: t.zoomOut,
  icon: "zoomOut",
  run: stepZoom(-1),
});

export const ZOOM_GROUP: RibbonGroup<RibbonState> = {
  id: "zoom",
  label: t.zoom,
  icon: "zoomIn",
  items: [zoomIn, zoomOut, controlFor(zoomTo, { enabled: hasWorkbook, choice: 100, label: t.zoomReset, icon: "fit" })],
};

const smaller = controlFor(zoomOut, { label: t.zoomOut, icon: "minus" });
const larger = controlFor(zoomIn, { label: t.zoomIn, icon: "add" });

/** The status bar's control for the zoom. */
export function ZoomControl() {
  const percent = useRibbon((state) => state.zoom);
  const hasCells = useRibbon((state) => state.activeCell !== "");
  return (
    <CommandProvider source={ribbonStore} commands={[]}>
      <CommandButton command={smaller} size="icon" />
      <Slider
        label={t.zoom()}
        className={styles.slider}
        disabled={!hasCells}
        {...ZOOM_RANGE}
        step={5}
        value={percent}
        onChange={(value) => send(zoomTo, value)}
      />
      <CommandButton command={larger} size="icon" />
      <span className={styles.percent}>{percent}%</span>
    </CommandProvider>
  );
}
