import { CommandButton, CommandProvider, Slider } from "../../ui-kit/index.ts";
import { ZOOM_RANGE } from "./commands/view.ts";
import { sendCommand, sends } from "./send.ts";
import { ribbonStore, useRibbon } from "./state.ts";
import { t } from "./tabs/messages.ts";
import styles from "./zoom-control.module.css";

const zoomOut = sends("zoom-out", { label: t.zoomOut, icon: "minus" });
const zoomIn = sends("zoom-in", { label: t.zoomIn, icon: "add" });

/** For the status bar. */
export function ZoomControl() {
  const percent = useRibbon((state) => state.zoom);
  const hasCells = useRibbon((state) => state.activeCell !== "");
  return (
    <CommandProvider source={ribbonStore} commands={[]}>
      <CommandButton command={zoomOut} size="icon" />
      <Slider
        label={t.zoom()}
        className={styles.slider}
        disabled={!hasCells}
        {...ZOOM_RANGE}
        step={5}
        value={percent}
        onChange={(value) => sendCommand(`zoom:${value}`)}
      />
      <CommandButton command={zoomIn} size="icon" />
      <span className={styles.percent}>{percent}%</span>
    </CommandProvider>
  );
}
