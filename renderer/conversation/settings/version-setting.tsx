import { useState } from "react";
import { Button, toast } from "../../ui-kit/index.ts";
import { useOffers } from "../backend-access/index.ts";
import { BUILD_VERSION } from "../diagnostics/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { checkVersion, useVersionNews, VersionUpdatePanel } from "../updates/index.ts";
import { SettingsSection } from "./settings-section.tsx";
import { t } from "./texts.ts";

/** Shows which version is running, and whether there is a newer one. */
export function VersionSetting() {
  const news = useVersionNews((state) => state.news);
  const [isChecking, setChecking] = useState(false);
  if (!useOffers("updates")) return null;
  async function check() {
    setChecking(true);
    try {
      await checkVersion();
      if (!useVersionNews.getState().news) toast(t.latestVersion(), { tone: "success" });
    } catch (error) {
      reportErrorToast(error, { fallbackTitle: t.versionFailed() });
    }
    setChecking(false);
  }
  return (
    <SettingsSection
      title={t.version()}
      description={t.currentVersion({ version: BUILD_VERSION })}
      action={
        <Button loading={isChecking} onClick={check}>
          {t.checkVersion()}
        </Button>
      }
    >
      {news && <VersionUpdatePanel news={news} />}
    </SettingsSection>
  );
}
