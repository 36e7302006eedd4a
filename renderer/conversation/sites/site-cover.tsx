/** A picture of a site. The desktop draws one of each new revision, when that first comes into sight. */
import { useEffect, useRef, useState } from "react";
import { routePath, type Site } from "../../../shared/conversation/index.ts";
import { AsyncMutex, getOrCreate } from "../../../shared/index.ts";
import { assemblePage, withEntries } from "../../previews/index.ts";
import { Icon, watchVisibility } from "../../ui-kit/index.ts";
import { callBackend, useIdentity } from "../backend-access/index.ts";
import { invokeDesktopChannel, isDesktopApp } from "../desktop/index.ts";
import { indexOf, placeOfSite } from "./site-place.ts";
import styles from "./sites.module.css";
import { siteStorage } from "./storage/site-data.ts";
import { t } from "./texts.ts";

const drawing = new AsyncMutex();
/** By revision, so that one which can't be drawn isn't tried again and again. */
const drawn = new Map<string, Promise<void>>();

/** With what the person has entered in it. The list tells when the picture is there. */
async function drawCover({ id: appId, revision: codeVersion }: Site): Promise<void> {
  const { html } = await assemblePage(callBackend, indexOf(await placeOfSite({ appId, revision: codeVersion })));
  const snapshot = withEntries(html, await siteStorage(appId).entries());
  const { userId, token: sessionId } = useIdentity.getState();
  await invokeDesktopChannel("sites.localThumbnail", { appId, codeVersion, snapshot, userId, sessionId });
}

function useSiteCover(site: Site, visible: boolean): { readonly url?: string; readonly error?: string } {
  const { id, revision, coverRevision } = site;
  const [hasFailed, setFailed] = useState(false);
  const isWanted = visible && coverRevision !== revision && isDesktopApp();
  // biome-ignore lint/correctness/useExhaustiveDependencies: its other fields change nothing about its picture
  useEffect(() => {
    if (!isWanted) return;
    getOrCreate(drawn, `${id}:${revision}`, () => drawing.run(() => drawCover(site))).catch(() => setFailed(true));
  }, [isWanted, id, revision]);
  // An older one will do until the new one is there.
  if (coverRevision !== undefined) {
    // One that was deleted may have been made again, and then counts from 1 again.
    const version = `${site.createdAt}.${coverRevision}`;
    return { url: routePath("siteCover", { params: { id }, query: { version } }) };
  }
  if (hasFailed) return { error: t.coverFailed() };
  return isDesktopApp() ? {} : { error: t.coverNeedsApp() };
}

function SiteCoverImage({ site, visible }: { readonly site: Site; readonly visible: boolean }) {
  const { url, error } = useSiteCover(site, visible);
  if (url) return <img src={url} alt={t.coverAlt({ name: site.name })} decoding="sync" draggable={false} />;
  return (
    <span role="status" className={styles.noCover}>
      <Icon name="globe" size={24} />
      <span className={styles.coverNote}>{error ?? t.coverPending()}</span>
    </span>
  );
}

/** Once it has been in sight, it stays. */
export function SiteThumbnail({ site }: { readonly site: Site }) {
  const box = useRef<HTMLSpanElement>(null);
  const [visible, setVisible] = useState(false);
  useEffect(() => {
    if (visible || !box.current) return;
    return watchVisibility(box.current, (isVisible) => isVisible && setVisible(true));
  }, [visible]);
  return (
    <span ref={box} className={styles.cover}>
      <SiteCoverImage site={site} visible={visible} />
    </span>
  );
}
