import { type ReactNode, useEffect } from "react";
import type { CloudFeature } from "../../../shared/conversation/index.ts";
import { Dialog, type IconName, Tabs } from "../../ui-kit/index.ts";
import { useDistributionPolicy } from "../backend-access/index.ts";
import { usePath } from "../base/index.ts";
import { MyShares } from "../online-shares/index.ts";
import { AccountSettings } from "./account/account-settings.tsx";
import { MemoryLibrary } from "./account/memory/memory-library.tsx";
import { GeneralSettings } from "./general-settings.tsx";
import { PrivacySettings } from "./privacy/privacy-settings.tsx";
import { ProxySettings } from "./proxy-settings.tsx";
import { SearchEngineKeysPanel } from "./search-engines.tsx";
import { SecurityCenterPanel } from "./security/security-center-panel.tsx";
import styles from "./settings.module.css";
import { type SettingsTab, useSettingsTab } from "./settings-tab.ts";
import { t } from "./texts.ts";

interface SettingsPage {
  readonly value: SettingsTab;
  readonly label: () => string;
  readonly icon: IconName;
  /** The feature without which the edition doesn't have this page. */
  readonly needs?: CloudFeature;
  /**
   * The contents of the page. All pages stay mounted, so that nothing that was typed is lost, and each is told whether
   * it is visible.
   */
  readonly Content: (props: { readonly active: boolean }) => ReactNode;
}

const PAGES: readonly SettingsPage[] = [
  { value: "general", label: t.general, icon: "options", Content: GeneralSettings },
  { value: "network", label: t.network, icon: "globe", Content: NetworkSettings },
  { value: "security", label: t.security, icon: "shield", Content: SecurityCenterPanel },
  { value: "privacy", label: t.privacy, icon: "lock", Content: PrivacySettings },
  { value: "memoryLibrary", label: t.memoryLibrary, icon: "brain", needs: "cloudMemory", Content: MemoryLibrary },
  { value: "shares", label: t.shares, icon: "share", needs: "onlineShares", Content: MyShares },
  { value: "account", label: t.account, icon: "user", needs: "cloudAccount", Content: AccountSettings },
];

function NetworkSettings() {
  return (
    <>
      <ProxySettings />
      <SearchEngineKeysPanel />
    </>
  );
}

export function settingsCentre(close: () => void): ReactNode {
  return <SettingsCentre close={close} />;
}

function SettingsCentre({ close }: { readonly close: () => void }) {
  const tab = useSettingsTab();
  const features = useDistributionPolicy(({ policy }) => policy.features);
  const pages = PAGES.filter(({ needs }) => !needs || features.includes(needs));
  // A link in the settings can lead to another screen, which they would cover.
  useEffect(() => usePath.subscribe(close), [close]);
  return (
    <Dialog title={t.settings()} width={720} onClose={close}>
      <Tabs
        label={t.settings()}
        value={tab}
        onChange={(next) => useSettingsTab.setState(next, true)}
        items={pages.map(({ value, label, icon }) => ({ value, label: label(), icon }))}
        className={styles.centre}
      >
        {pages.map(({ value, Content }) => (
          <div key={value} hidden={value !== tab} className={styles.sections}>
            <Content active={value === tab} />
          </div>
        ))}
      </Tabs>
    </Dialog>
  );
}
