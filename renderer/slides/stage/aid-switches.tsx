import { Checkbox, defineMessages } from "../../ui-kit/index.ts";
import type { EditorCommand } from "../editor/index.ts";
import styles from "./stage.module.css";
import { CENTER_GUIDES, stage, useStage } from "./store.ts";

const t = defineMessages({
  showsRulers: ["标尺", "Rulers"],
  showsGrid: ["网格线", "Gridlines"],
  showsGuides: ["参考线", "Guides"],
});

type Aid = keyof typeof t;

function show(aid: Aid, isOn: boolean): void {
  stage.setState(({ guides }) => ({ [aid]: isOn, guides: guides.length > 0 ? guides : CENTER_GUIDES }));
}

const KEYS = [
  ["showsRulers", "Alt+Shift+F9"],
  ["showsGrid", "Shift+F9"],
  ["showsGuides", "Alt+F9"],
] as const;

export const AID_KEYS = KEYS.map(
  ([aid, key]): EditorCommand => ({
    id: `stage.${aid}`,
    label: t[aid],
    keys: [key],
    run: () => show(aid, !stage.getState()[aid]),
  }),
);

function AidSwitch({ aid }: { readonly aid: Aid }) {
  return <Checkbox label={t[aid]()} checked={useStage((state) => state[aid])} onChange={(isOn) => show(aid, isOn)} />;
}

/** The switches for the View tab. */
export function AidSwitches() {
  return (
    <div className={styles.switches}>
      <AidSwitch aid="showsRulers" />
      <AidSwitch aid="showsGrid" />
      <AidSwitch aid="showsGuides" />
    </div>
  );
}
