import { type ReactNode, useEffect, useState } from "react";
import { Dialog, type IconName, Tabs } from "../../ui-kit/index.ts";
import { GrantList } from "../interactions/grant-list.tsx";
import { usePath } from "../navigation.ts";
import { useOffersShares } from "../shares/online/index.ts";
import { MyShares } from "../shares/online/my-shares.tsx";
import { GeneralSettings } from "./general-settings.tsx";
import type { SettingsTab } from "./open-settings.ts";
import { ProxySettings } from "./proxy-settings.tsx";
import styles from "./settings.module.css";
import { t } from "./texts.ts";

interface SettingsPage {
  readonly value: SettingsTab;
  readonly label: () => string;
  readonly icon: IconName;
  readonly Content: () => ReactNode;
}

const PAGES: readonly SettingsPage[] = [
  { value: "general", label: t.general, icon: "options", Content: GeneralSettings },
  { value: "network", label: t.network, icon: "globe", Content: ProxySettings },
  { value: "security", label: t.security, icon: "shield", Content: GrantList },
  { value: "shares", label: t.shares, icon: "share", Content: MyShares },
];

export function settingsCentre(firstTab: SettingsTab, close: () => void): ReactNode {
  return <SettingsCentre firstTab={firstTab} close={close} />;
}

function SettingsCentre({ firstTab, close }: { readonly firstTab: SettingsTab; readonly close: () => void }) {
  const [tab, setTab] = useState(firstTab);
  const offersShares = useOffersShares();
  const pages = PAGES.filter(({ value }) => value !== "shares" || offersShares);
  // A link in it leads to a screen that it would cover.
  useEffect(() => usePath.subscribe(close), [close]);
  return (
    <Dialog title={t.settings()} width={720} onClose={close}>
      <Tabs
        label={t.settings()}
        value={tab}
        onChange={setTab}
        items={pages.map(({ value, label, icon }) => ({ value, label: label(), icon }))}
        className={styles.centre}
      >
        {/* All stay, so that a look at another tab loses nothing that was typed. */}
        {pages.map(({ value, Content }) => (
          <div key={value} hidden={value !== tab} className={styles.sections}>
            <Content />
          </div>
        ))}
      </Tabs>
    </Dialog>
  );
}
