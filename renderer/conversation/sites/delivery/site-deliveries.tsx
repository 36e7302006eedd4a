import type { ChatMessage, SiteDelivery } from "../../../../shared/conversation/index.ts";
import { Button, ContextMenu } from "../../../ui-kit/index.ts";
import { FileFace } from "../../file-face/index.ts";
import { openPreviewTab, previewTab, usePanel } from "../../panel/index.ts";
import { formatMoment } from "../../screen-kit/index.ts";
import { useSites } from "../site-list.ts";
import { SiteMoreMenu, siteCommands } from "../site-menu.tsx";
import styles from "../sites.module.css";
import { t } from "../texts.ts";

interface SiteCardProps {
  readonly threadId: string;
  readonly delivery: SiteDelivery & { readonly timestamp: number };
}

/** The card of a site. It opens the revision that this reply has made, even if there is a newer one. */
function SiteCard({ threadId, delivery: { appId, revision, name, timestamp } }: SiteCardProps) {
  const { sites, status } = useSites();
  const site = sites.find(({ id }) => id === appId);
  const earlier = site && site.revision > revision ? revision : undefined;
  const tab = previewTab({ type: "site", appId, revision: earlier, title: site?.name ?? name });
  const isShown = usePanel(
    threadId,
    (panel) => panel.rightPanelMode === "fileBrowser" && panel.activePreviewTabId === tab.id,
  );
  const isGone = status === "ready" && !site;
  const line = (isGone && t.gone()) || (earlier ? t.earlierPage() : t.webPage({ time: formatMoment(timestamp) }));
  const open = () => openPreviewTab(threadId, tab, { userInitiated: true });
  const card = (
    <>
      <button type="button" aria-current={isShown} disabled={isGone} onClick={open}>
        <FileFace name={tab.title} icon={<img src="/icons/file-html.svg" alt="" width={36} height={36} />}>
          {line}
        </FileFace>
      </button>
      {site && (
        <>
          <Button variant="link" className={styles.open} onClick={open}>
            {t.open()}
          </Button>
          <SiteMoreMenu site={site} revision={earlier} />
        </>
      )}
    </>
  );
  const look = { className: styles.delivery, "data-shown": isShown };
  if (!site) return <div {...look}>{card}</div>;
  return (
    <ContextMenu items={() => siteCommands(site, [], earlier)} {...look}>
      {card}
    </ContextMenu>
  );
}

/** The cards of the sites that a reply has published. */
export function SiteDeliveries({ threadId, message }: { readonly threadId: string; readonly message: ChatMessage }) {
  const deliveries = message.extra?.siteDelivery;
  if (!deliveries) return null;
  return (
    <ul aria-label={t.delivered()} className={styles.deliveries} data-site-delivery-message={message.id}>
      {deliveries.map((delivery) => (
        <li key={delivery.appId}>
          <SiteCard threadId={threadId} delivery={delivery} />
        </li>
      ))}
    </ul>
  );
}
