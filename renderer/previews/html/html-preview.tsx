import { useCallback, useEffect, useMemo, useRef, useState } from "react";
import { isRecord, resolveInProject } from "../../../shared/index.ts";
import { ScriptFrame } from "../../rich-content/index.ts";
import { Button, classNames, Icon, toast } from "../../ui-kit/index.ts";
import { PlainPreview } from "../code/index.ts";
import { PreviewFrame, PreviewLoading, WhenLoaded } from "../frame.tsx";
import { usePreviewHost } from "../host.ts";
import { previewKindOf, slidePageNumber } from "../preview-kind.ts";
import styles from "../previews.module.css";
import { type Loaded, useLoaded } from "../reading.ts";
import { usePreviewSession } from "../session.ts";
import type { PreviewProps } from "../source.ts";
import { t } from "../texts.ts";
import { buildCopyToolbarItem } from "../toolbar/items.ts";
import { useWaitingVersion } from "../waiting-version.ts";
import { type AssembledPage, assemblePage, NESTED_ENDLESSLY } from "./assemble.ts";
import { DeckPager } from "./deck-pager.tsx";
import { usePageStorage } from "./page-storage.ts";
import { prefetchedPage } from "./prefetch.ts";
import { candidatesFor } from "./references.ts";
import { webReader } from "./web.ts";

const NONE = { hosts: [] };

interface PageFrameProps {
  readonly page: AssembledPage;
  readonly title: string;
  /** Called when the page has tried to load an address from the web. */
  readonly onRefused: (address: string) => void;
  readonly onHalfFilled: (isHalfFilled: boolean) => void;
}

function PageFrame({ page: { html, place }, title, onRefused, onHalfFilled }: PageFrameProps) {
  const { openFile, openLink, saveFile, pageStorage } = usePreviewHost();
  const { complete, takeMessage } = usePageStorage(pageStorage, onHalfFilled);
  useEffect(() => () => onHalfFilled(false), [onHalfFilled]);
  const { navigateTo } = usePreviewSession();
  const frame = useRef<HTMLIFrameElement>(null);
  const [isThere, setThere] = useState(false);
  useEffect(() => {
    function follow({ source, data }: MessageEvent) {
      if (source !== frame.current?.contentWindow || !isRecord(data)) return;
      takeMessage(data);
      if (typeof data.refusedAddress === "string") onRefused(data.refusedAddress);
      // The page's scripts could also send these messages without any action of the person.
      if (!navigator.userActivation.isActive || document.activeElement !== frame.current) return;
      if (typeof data.saveFile === "string" && data.content instanceof Blob) saveFile(data.saveFile, data.content);
      if (typeof data.followLink !== "string") return;
      if (/^https?:\/\//i.test(data.followLink)) return openLink(data.followLink);
      const [linked] = place ? candidatesFor(data.followLink, place) : [];
      const path = linked && resolveInProject(linked, place?.projectPath);
      if (!path) toast(t.linkRefused());
      else if (previewKindOf(path) === "html") navigateTo(path);
      else openFile(path);
    }
    addEventListener("message", follow);
    return () => removeEventListener("message", follow);
  }, [place, navigateTo, openFile, openLink, saveFile, onRefused, takeMessage]);
  return (
    <>
      {!isThere && (
        <div className={styles.beneath}>
          <PreviewLoading />
        </div>
      )}
      <ScriptFrame
        ref={frame}
        title={title}
        html={html}
        complete={complete}
        onLoaded={() => setThere(true)}
        className={classNames(styles.page, !isThere && styles.unpainted)}
      />
    </>
  );
}

interface RefusedNoticeProps {
  readonly hosts: readonly string[];
  readonly load: () => void;
}

/** Explains why parts of the page may be missing, and offers to load them. */
function RefusedNotice({ hosts, load }: RefusedNoticeProps) {
  if (hosts.length === 0) return null;
  return (
    <span role="status" title={t.offlineHint({ hosts: hosts.join("、") })} className={styles.refused}>
      <Icon name="shield" size={12} />
      {t.offline()}
      <Button variant="link" onClick={load}>
        {t.loadFromWeb()}
      </Button>
    </span>
  );
}

/** Tells the person that the page they are filling in has a newer version. */
function UpdatedNotice() {
  const { refresh } = usePreviewSession();
  return (
    <span role="status" title={t.updatedHint()} className={styles.updated}>
      {t.updated()}
      <Button variant="link" onClick={refresh}>
        {t.refresh()}
      </Button>
    </span>
  );
}

export function HtmlPreview({ source }: PreviewProps) {
  const host = usePreviewHost();
  const { projectRevision, refreshes, isOutdated, noteHalfFilled } = usePreviewSession();
  const [early] = useState(() => prefetchedPage(source.path));
  const web = useMemo(() => webReader(host.call), [host]);
  const [wishes, setWishes] = useState(0);
  const wishesMet = useRef(0);
  const read = useLoaded(
    // biome-ignore lint/correctness/useExhaustiveDependencies: the page's styles or pictures may have changed
    useCallback(
      (signal) => {
        const assemble = () => assemblePage(host.call, source, { signal, web });
        if (wishes === wishesMet.current) return assemble();
        wishesMet.current = wishes;
        return web.whileWanted(assemble);
      },
      [host, source, projectRevision, web, wishes],
    ),
  );
  const newest: Loaded<AssembledPage> = read.status === "loading" && early ? { status: "ok", value: early } : read;
  const {
    value: page,
    isWaiting,
    setHalfFilled,
  } = useWaitingVersion({
    value: newest,
    version: newest.status === "ok" ? newest.value.html : newest.status,
    request: refreshes + wishes,
  });
  const onHalfFilled = useCallback(
    (isHalfFilled: boolean) => {
      setHalfFilled(isHalfFilled);
      noteHalfFilled(isHalfFilled);
    },
    [setHalfFilled, noteHalfFilled],
  );
  const shown = page.status === "ok" ? page.value : undefined;
  const [refused, setRefused] = useState<{ readonly by?: AssembledPage; readonly hosts: readonly string[] }>(NONE);
  const onRefused = useCallback(
    (address: string) => {
      const host = URL.canParse(address) ? new URL(address).host : address;
      setRefused(({ by, hosts }) => ({ by: shown, hosts: [...new Set(by === shown ? [...hosts, host] : [host])] }));
    },
    [shown],
  );
  if (read.status === "error" && read.code === NESTED_ENDLESSLY) return <PlainPreview source={source} />;
  const isSlide = slidePageNumber(source.path) !== undefined;
  const framed = (
    <WhenLoaded loaded={page}>
      {(value) => (
        <PageFrame key={refreshes} page={value} title={source.name} onRefused={onRefused} onHalfFilled={onHalfFilled} />
      )}
    </WhenLoaded>
  );
  return (
    <PreviewFrame
      items={shown ? [buildCopyToolbarItem(host, shown.text, "HTML")] : []}
      tools={
        <>
          {(isWaiting || isOutdated) && <UpdatedNotice />}
          <RefusedNotice
            hosts={refused.by === shown ? refused.hosts : []}
            load={() => setWishes((count) => count + 1)}
          />
          {isSlide && <DeckPager source={source} />}
        </>
      }
    >
      {isSlide ? <div className={styles.slide}>{framed}</div> : framed}
    </PreviewFrame>
  );
}
