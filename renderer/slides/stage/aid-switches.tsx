import { Checkbox, defineMessages } from "../../ui-kit/index.ts";
import styles from "./stage.module.css";
import { CENTER_GUIDES, stage, useStage } from "./store.ts";

const t = defineMessages({
  showsRulers: ["标尺", "Rulers"],
  showsGrid: ["网格线", "Gridlines"],
  showsGuides: ["参考线", "Guides"],
});

type Aid = keyof typeof t;

function AidSwitch({ aid }: { readonly aid: Aid }) {
  const change = (isOn: boolean) =>
    stage.setState(({ guides }) => ({ [aid]: isOn, guides: guides.length > 0 ? guides : CENTER_GUIDES }));
  return <Checkbox label={t[aid]()} checked={useStage((state) => state[aid])} onChange={change} />;
}

/** For the View tab. */
export function AidSwitches() {
  return (
    <div className={styles.switches}>
      <AidSwitch aid="showsRulers" />
      <AidSwitch aid="showsGrid" />
      <AidSwitch aid="showsGuides" />
    </div>
  );
}
