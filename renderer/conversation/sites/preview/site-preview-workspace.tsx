import { useEffect, useRef } from "react";
import { useNavigate } from "react-router";
import { Icon, IconButton } from "../../../ui-kit/index.ts";
import { sitePath } from "../../base/index.ts";
import { useSite } from "../site-list.ts";
import { SiteMoreMenu } from "../site-menu.tsx";
import styles from "../sites.module.css";
import { t } from "../texts.ts";
import { SitePreview } from "./site-preview.tsx";

function PreviewTabTitle({ title, onClose }: { readonly title: string; readonly onClose: () => void }) {
  return (
    <span className={styles.tabTitle}>
      <Icon name="globe" />
      <span title={title}>{title}</span>
      <IconButton icon="close" size="xs" label={t.closePreview()} onClick={onClose} />
    </span>
  );
}

interface SitePreviewWorkspaceProps {
  readonly appId: string;
  readonly isFullScreen?: boolean;
  readonly onClose: () => void;
}

/** A site with its name and all actions, beside the list or in a window of its own. */
export function SitePreviewWorkspace({ appId, isFullScreen = false, onClose }: SitePreviewWorkspaceProps) {
  const site = useSite(appId);
  const navigate = useNavigate();
  const wasThere = useRef(false);
  useEffect(() => {
    if (!site && wasThere.current) onClose();
    wasThere.current = site !== undefined;
  });
  return (
    <section aria-label={site?.name ?? t.title()} className={styles.preview}>
      <header className={styles.previewHeader}>
        <PreviewTabTitle title={site?.name ?? ""} onClose={onClose} />
        {site && <SiteMoreMenu site={site} />}
        <IconButton
          icon={isFullScreen ? "collapse" : "expand"}
          size="sm"
          label={isFullScreen ? t.exitFullScreen() : t.fullScreen()}
          onClick={isFullScreen ? onClose : () => navigate(sitePath(appId))}
        />
      </header>
      <SitePreview appId={appId} />
    </section>
  );
}
