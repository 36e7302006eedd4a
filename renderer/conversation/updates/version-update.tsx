import { useEffect } from "react";
import { Button, Dialog, Icon, Popover } from "../../ui-kit/index.ts";
import { invokeDesktopChannel, isDesktopApp } from "../desktop/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { followVersions, useVersionNews } from "./news.ts";
import { t } from "./texts.ts";
import styles from "./updates.module.css";
import { VersionUpdatePanel } from "./version-panel.tsx";

interface VersionUpdateProps {
  readonly className: string | undefined;
  readonly labelClassName: string | undefined;
}

/** Offers a new version if there is one. If it is mandatory, the program can't be used before the update. */
export function VersionUpdate({ className, labelClassName }: VersionUpdateProps) {
  const news = useVersionNews((state) => state.news);
  useEffect(followVersions, []);
  if (!news || !isDesktopApp()) return null;
  if (news.is_need_force_upgrade) {
    const quit = () => invokeDesktopChannel("window.quit").catch(reportErrorToast);
    return (
      <Dialog title={t.required()} description={t.requiredText()} footer={<Button onClick={quit}>{t.quit()}</Button>}>
        <VersionUpdatePanel news={news} />
      </Dialog>
    );
  }
  const trigger = (
    <button type="button" aria-label={t.available()} className={className}>
      <Icon name="download" size={18} />
      <span className={labelClassName}>{t.available()}</span>
    </button>
  );
  return (
    <Popover label={t.available()} trigger={trigger} side="top" className={styles.popover}>
      <VersionUpdatePanel news={news} />
    </Popover>
  );
}
