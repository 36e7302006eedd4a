/** Announces an event of the maker's, for some versions and a limited time. */
import { useEffect, useState } from "react";
import { z } from "zod";
import { Button, IconButton, MaskIcon } from "../../ui-kit/index.ts";
import { useDistributionPolicy } from "../backend-access/index.ts";
import { storedState } from "../base/index.ts";
import { openOutside } from "../browser/index.ts";
import { BUILD_VERSION, compareVersions } from "../diagnostics/index.ts";
import styles from "./screens.module.css";
import { t } from "./texts.ts";

const SHOWN_MS = 7 * 24 * 60 * 60_000;

const useSeen = storedState(
  "quorvel-event",
  z.object({ url: z.string(), firstShown: z.number(), dismissed: z.boolean() }),
  { url: "", firstShown: 0, dismissed: false },
);

export function EventCard() {
  const promotion = useDistributionPolicy(({ policy }) => policy.promotion);
  const { url, firstShown, dismissed } = useSeen();
  const [now] = useState(Date.now);
  const isMeant =
    promotion !== undefined &&
    compareVersions(BUILD_VERSION, promotion.fromVersion) >= 0 &&
    compareVersions(BUILD_VERSION, promotion.belowVersion) < 0;
  const isNew = isMeant && url !== promotion.url;
  useEffect(() => {
    if (isNew) useSeen.setState({ url: promotion.url, firstShown: Date.now(), dismissed: false });
  }, [isNew, promotion]);
  if (!isMeant || (!isNew && (dismissed || now - firstShown >= SHOWN_MS))) return null;
  return (
    <aside aria-label={t.eventTitle()} className={styles.event}>
      <span className={styles.eventIcon}>
        <MaskIcon src="/icons/invite/invite_sound.svg" size={20} preserveOriginalColor />
      </span>
      <div>
        <strong>{t.eventTitle()}</strong>
        <p className={styles.hint}>{t.eventText()}</p>
      </div>
      <Button onClick={() => openOutside(promotion.url)}>{t.learnMore()}</Button>
      <IconButton icon="close" size="sm" label={t.dismiss()} onClick={() => useSeen.setState({ dismissed: true })} />
    </aside>
  );
}
