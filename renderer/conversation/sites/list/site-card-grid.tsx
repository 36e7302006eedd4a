import { ContextMenu, IconButton } from "../../../ui-kit/index.ts";
import { formatMoment } from "../../screen-kit/index.ts";
import { deleteSites } from "../actions.tsx";
import { SiteThumbnail } from "../site-cover.tsx";
import { SiteMoreMenu, siteCommands } from "../site-menu.tsx";
import styles from "../sites.module.css";
import { t } from "../texts.ts";
import { type ShownSites, SiteFavoriteToggle } from "./site-controls.tsx";

/** Shows sites as cards below their pictures, or as tiles beside them. */
export function SiteCardGrid({ sites, openId, onOpen, isTiled }: ShownSites & { readonly isTiled: boolean }) {
  return (
    <ul aria-label={t.title()} className={styles.grid} data-beside={openId !== undefined} data-tiled={isTiled}>
      {sites.map((site) => (
        <li key={site.id}>
          <ContextMenu items={() => siteCommands(site)} className={styles.card} data-open={site.id === openId}>
            <button
              type="button"
              aria-label={site.name}
              aria-current={site.id === openId}
              className={styles.opener}
              onClick={() => onOpen(site.id)}
            />
            <SiteThumbnail site={site} />
            <div className={styles.about}>
              <span className={styles.names}>
                <span title={site.name}>{site.name}</span>
                <time dateTime={new Date(site.updatedAt).toISOString()}>{formatMoment(site.updatedAt)}</time>
              </span>
              <span className={styles.controls}>
                <SiteFavoriteToggle site={site} />
                <IconButton icon="delete" size="sm" label={t.delete()} onClick={() => deleteSites([site])} />
                <SiteMoreMenu site={site} omitted={["favorite", "delete"]} />
              </span>
            </div>
          </ContextMenu>
        </li>
      ))}
    </ul>
  );
}
