import { type ReactNode, useEffect, useState } from "react";
import { Dialog, Tabs } from "../../ui-kit/index.ts";
import { GrantList } from "../interactions/grant-list.tsx";
import { usePath } from "../navigation.ts";
import { GeneralSettings } from "./general-settings.tsx";
import type { SettingsTab } from "./open-settings.ts";
import { ProxySettings } from "./proxy-settings.tsx";
import styles from "./settings.module.css";
import { t } from "./texts.ts";

const CONTENTS: readonly (readonly [tab: SettingsTab, Content: () => ReactNode])[] = [
  ["general", GeneralSettings],
  ["network", ProxySettings],
  ["security", GrantList],
];

export function settingsCentre(firstTab: SettingsTab, close: () => void): ReactNode {
  return <SettingsCentre firstTab={firstTab} close={close} />;
}

function SettingsCentre({ firstTab, close }: { readonly firstTab: SettingsTab; readonly close: () => void }) {
  const [tab, setTab] = useState(firstTab);
  // A link in it leads to a screen that it would cover.
  useEffect(() => usePath.subscribe(close), [close]);
  return (
    <Dialog title={t.settings()} width={720} onClose={close}>
      <Tabs
        label={t.settings()}
        value={tab}
        onChange={setTab}
        items={[
          { value: "general", label: t.general(), icon: "options" },
          { value: "network", label: t.network(), icon: "globe" },
          { value: "security", label: t.security(), icon: "shield" },
        ]}
        className={styles.centre}
      >
        {/* All stay, so that a look at another tab loses nothing that was typed. */}
        {CONTENTS.map(([name, Content]) => (
          <div key={name} hidden={name !== tab} className={styles.sections}>
            <Content />
          </div>
        ))}
      </Tabs>
    </Dialog>
  );
}
