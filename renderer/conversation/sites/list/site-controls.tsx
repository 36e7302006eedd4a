import { useState } from "react";
import type { Site } from "../../../../shared/conversation/index.ts";
import { IconButton } from "../../../ui-kit/index.ts";
import { changeSite } from "../actions.tsx";
import styles from "../sites.module.css";
import { t } from "../texts.ts";

/** Its click does not reach the row or the card beneath. */
export function SiteFavoriteToggle({ site }: { readonly site: Site }) {
  const [isBusy, setBusy] = useState(false);
  return (
    <IconButton
      icon="star"
      size="sm"
      label={site.favorite ? t.unfavorite() : t.favorite()}
      aria-pressed={site.favorite}
      disabled={isBusy}
      className={styles.star}
      onClick={async (event) => {
        event.stopPropagation();
        setBusy(true);
        await changeSite(site.id, { favorite: !site.favorite });
        setBusy(false);
      }}
    />
  );
}

/** What a list of sites is given, however it shows them. */
export interface ShownSites {
  readonly sites: readonly Site[];
  /** That of the preview. */
  readonly openId: string | undefined;
  readonly onOpen: (id: string) => void;
}
