import { useCallback, useEffect, useMemo, useState } from "react";
import { SITE_INDEX, type SitePlace } from "../../../../shared/conversation/index.ts";
import {
  FilePreview,
  openLocalInDefaultApp,
  type PreviewHost,
  PreviewHostProvider,
  PreviewLoading,
  useWaitingVersion,
} from "../../../previews/index.ts";
import { EmptyState } from "../../../ui-kit/index.ts";
import { apiFetch, callBackend } from "../../backend-access/index.ts";
import { openOutside } from "../../browser/index.ts";
import { saveToDownloads, writeClipboardText } from "../../desktop/index.ts";
import { describeError } from "../../notices/index.ts";
import { NotLoaded } from "../../screen-kit/index.ts";
import { webFiles } from "../../web-files/index.ts";
import { useSite } from "../site-list.ts";
import { indexOf, placeOfSite, type SiteReference } from "../site-place.ts";
import styles from "../sites.module.css";
import { SITE_DELETED_EVENT, siteStorage } from "../storage/site-data.ts";
import { t } from "../texts.ts";

function hostFor(appId: string, projectPath: string, openLink: PreviewHost["openLink"]): PreviewHost {
  return {
    call: callBackend,
    fetch: apiFetch,
    webFiles,
    copyText: writeClipboardText,
    saveFile: saveToDownloads,
    openFile: (path) => void openLocalInDefaultApp({ call: callBackend }, { path, projectPath }),
    openLink,
    pageStorage: siteStorage(appId),
    // Only reports can be sent to an agent for rewriting, and a site has none.
    sendMessage: async () => false,
  };
}

interface SitePreviewProps extends SiteReference {
  readonly openLink?: PreviewHost["openLink"];
}

/**
 * The preview of a site. It shows the given revision, or else the newest one. If the person is filling in a form on an
 * older revision, that stays.
 */
export function SitePreview({ appId, revision, openLink = openOutside }: SitePreviewProps) {
  const newest = useSite(appId)?.revision;
  const [found, setFound] = useState<SitePlace>();
  const {
    value: place,
    isWaiting,
    showNewest,
    setHalfFilled,
  } = useWaitingVersion({ value: found, version: found?.folder ?? "" });
  const [failure, setFailure] = useState<string>();
  const [isGone, setGone] = useState(false);
  const load = useCallback(
    async (signal?: AbortSignal) => {
      try {
        const newestPlace = await placeOfSite({ appId, revision }, signal);
        if (signal?.aborted) return;
        setFound(newestPlace);
        setFailure(undefined);
      } catch (error) {
        if (!signal?.aborted) setFailure(describeError(error).message);
      }
    },
    [appId, revision],
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: another revision may be the newest now
  useEffect(() => {
    const request = new AbortController();
    void load(request.signal);
    return () => request.abort();
  }, [load, newest]);
  useEffect(() => {
    const close = (event: Event) => event instanceof CustomEvent && event.detail === appId && setGone(true);
    addEventListener(SITE_DELETED_EVENT, close);
    return () => removeEventListener(SITE_DELETED_EVENT, close);
  }, [appId]);
  const folder = place?.folder;
  const host = useMemo(() => folder && hostFor(appId, folder, openLink), [appId, folder, openLink]);
  if (isGone || failure) {
    return (
      <div role="alert" className={styles.notice}>
        {isGone && <EmptyState icon="globe" title={t.gone()} />}
        {!isGone && failure && <NotLoaded status="failed" failure={failure} load={load} />}
      </div>
    );
  }
  if (!host || !place) return <PreviewLoading />;
  return (
    <PreviewHostProvider value={host}>
      <FilePreview
        key={folder}
        file={{ ...indexOf(place), name: SITE_INDEX }}
        showNewest={isWaiting ? showNewest : undefined}
        onHalfFilled={setHalfFilled}
      />
    </PreviewHostProvider>
  );
}
