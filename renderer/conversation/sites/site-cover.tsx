/** The picture of a site. The desktop draws one for each new revision, when the site is first visible. */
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
/** The attempts to draw a picture, by site and revision. They are kept, so that one that has failed isn't repeated. */
const drawn = new Map<string, Promise<void>>();

/**
 * Has the desktop draw a site with the person's own data in it. The list of sites is updated when the picture is ready.
 */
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
  // The picture of an earlier revision is used until the new one is ready.
  if (coverRevision !== undefined) {
    // A deleted site can be made again under the same id, and then begins with revision 1. So the address also contains
    // its creation time.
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

/** The picture of a site, which is loaded when it is first visible. */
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
