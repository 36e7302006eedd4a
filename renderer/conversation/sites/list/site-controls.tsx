import { useState } from "react";
import type { Site } from "../../../../shared/conversation/index.ts";
import { IconButton } from "../../../ui-kit/index.ts";
import { changeSite } from "../actions.tsx";
import styles from "../sites.module.css";
import { t } from "../texts.ts";

/** Marks a site as a favourite. The click isn't passed on to the row or card around it. */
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

/** The properties that all views of the list have in common. */
export interface ShownSites {
  readonly sites: readonly Site[];
  /** The id of the site whose preview is open. */
  readonly openId: string | undefined;
  readonly onOpen: (id: string) => void;
}
