import { type KeyboardEvent, useCallback, useMemo, useState } from "react";
import { UPLOAD_PREFIX } from "../../../shared/conversation/index.ts";
import { folderOf, resolveInProject, toProjectRelativePath } from "../../../shared/index.ts";
import { citationsPathOf, provenancePathOf, sourceTitlesOf } from "../../../shared/reports/index.ts";
import {
  MARKDOWN_ELEMENTS,
  MarkdownTree,
  type RichContentHost,
  RichContentProvider,
  useMedia,
  WebFileOffer,
} from "../../rich-content/index.ts";
import { EmptyState, Icon, IS_MAC } from "../../ui-kit/index.ts";
import { PlainPreview } from "../code/index.ts";
import { PreviewFrame, WhenLoaded } from "../frame.tsx";
import { usePreviewHost } from "../host.ts";
import { useLoaded, usePreviewText } from "../reading.ts";
import { usePreviewSession } from "../session.ts";
import { fileUrl, type PreviewProps, type PreviewSource } from "../source.ts";
import { buildCopyToolbarItem } from "../toolbar/items.ts";
import { CitationsProvider, ReportLink } from "./citations/report-link.tsx";
import { Contents } from "./contents.tsx";
import styles from "./markdown.module.css";
import { useReadingPlace } from "./reading-place.ts";
import { DeepResearchSelectionToolbar } from "./rewrite/selection-toolbar.tsx";
import { t } from "./texts.ts";
import { useReport } from "./use-report.ts";

const LOADING = { status: "loading" } as const;
const ELEMENTS = { ...MARKDOWN_ELEMENTS, a: ReportLink, img: ReportInlineImage };

/** The provenance and citations files of a report, if they exist. Undefined until that is known. */
function useCompanions(source: PreviewSource): readonly (string | undefined)[] | undefined {
  const { call } = usePreviewHost();
  const { projectRevision } = usePreviewSession();
  const read = useLoaded(
    // biome-ignore lint/correctness/useExhaustiveDependencies: the files may be written after the report
    useCallback(
      async (signal) => {
        const { path, projectPath } = source;
        if (path.startsWith(UPLOAD_PREFIX)) return [];
        const body = { paths: [provenancePathOf(path), citationsPathOf(path)], projectPath };
        return (await call("readTexts", { body }, { signal })).results.map((one) => (one.ok ? one.content : undefined));
      },
      [call, source, projectRevision],
    ),
  );
  if (read.status === "loading") return undefined;
  return read.status === "ok" ? read.value : [];
}

/** Resolves a path. Agents often write it relative to the project, even if the report is in one of its folders. */
function resolvedPath(path: string, projectPath: string | undefined): string {
  const place = toProjectRelativePath(path, projectPath) ?? "";
  const [, seenFromProject] = /^(?:input|output)\/((?:input|output)\/.+)$/.exec(place) ?? [];
  return (seenFromProject && resolveInProject(seenFromProject, projectPath)) || path;
}

/** Resolves links and pictures relative to the file's own folder. */
function useLinkHost({ path, projectPath, revision }: PreviewSource): RichContentHost {
  const { copyText, openFile, openLink, webFiles } = usePreviewHost();
  return useMemo(
    () => ({
      basePath: folderOf(path),
      copyText,
      openFile: (linked) => openFile(resolvedPath(linked, projectPath)),
      webFiles,
      onOpenExternalLink: openLink,
      fileUrl: (linked) => fileUrl({ path: resolvedPath(linked, projectPath), projectPath, revision }),
    }),
    [path, projectPath, revision, copyText, openFile, openLink, webFiles],
  );
}

/** Selects only the report. The browser would also select the conversation. */
function selectAllOfReport(press: KeyboardEvent<HTMLElement>): void {
  if (press.key.toLowerCase() !== "a" || !(IS_MAC ? press.metaKey : press.ctrlKey)) return;
  press.preventDefault();
  getSelection()?.selectAllChildren(press.currentTarget);
}

export function MarkdownPreview({ source }: PreviewProps) {
  const host = usePreviewHost();
  const linkHost = useLinkHost(source);
  const loaded = usePreviewText(source);
  const companions = useCompanions(source);
  const [scroller, setScroller] = useState<HTMLElement | null>(null);
  const text = loaded.status === "ok" && companions ? loaded.value : "";
  const [provenanceText, citationsText] = companions ?? [];
  const read = useReport(text, provenanceText, citationsText);
  const { headings = [], citations, map } = (read.status === "ok" && read.value) || {};
  useReadingPlace(scroller, source.path);
  const whole = companions ? read : LOADING;
  const shown = loaded.status === "ok" ? whole : loaded;
  if (shown.status === "ok" && !shown.value) return <PlainPreview source={source} />;
  return (
    <PreviewFrame
      items={text ? [buildCopyToolbarItem(host, text, "Markdown")] : []}
      tools={
        <>
          {scroller && headings.length > 1 && <Contents headings={headings} scroller={scroller} />}
          {host.ReportExport && text.trim() && (
            <host.ReportExport
              name={source.name}
              text={text}
              sourceTitles={citations && sourceTitlesOf(citations)}
              host={linkHost}
            />
          )}
        </>
      }
    >
      <WhenLoaded loaded={shown}>
        {(report) => (
          <article
            ref={setScroller}
            // biome-ignore lint/a11y/noNoninteractiveTabindex: the focus is needed for scrolling with the keyboard
            tabIndex={0}
            aria-label={source.name}
            className={styles.scroller}
            onKeyDown={selectAllOfReport}
          >
            {!text.trim() && <EmptyState icon="fileText" title={t.empty()} />}
            <RichContentProvider value={linkHost}>
              <CitationsProvider value={citations}>
                {report && <MarkdownTree tree={report.tree} elements={ELEMENTS} className={styles.report} />}
              </CitationsProvider>
            </RichContentProvider>
          </article>
        )}
      </WhenLoaded>
      {scroller && map && <DeepResearchSelectionToolbar scroller={scroller} map={map} reportPath={source.path} />}
    </PreviewFrame>
  );
}

interface InlineImageProps {
  readonly src?: string;
  readonly alt?: string;
  readonly title?: string;
}

function ReportInlineImage({ src = "", alt = "", title }: InlineImageProps) {
  const media = useMedia(src);
  const url = media.status === "ready" ? media.src : undefined;
  const [outcome, setOutcome] = useState<{ readonly url: string; readonly ok: boolean }>();
  // The text is requested for each revision of the report. Until it arrives, the previous one remains visible.
  const isLoading = !outcome?.ok && outcome?.url !== url;
  if (media.status === "unasked") return <WebFileOffer media={media} label={alt} />;
  if (!url || (!isLoading && !outcome?.ok)) {
    return (
      <span className={styles.noImage} title={src}>
        <Icon name="image" />
        {alt || t.imageFailed()}
      </span>
    );
  }
  return (
    <>
      {isLoading && <span role="img" aria-label={alt || t.imageLoading()} className={styles.comingImage} />}
      <img
        src={url}
        alt={alt}
        title={title}
        hidden={isLoading}
        className={styles.image}
        referrerPolicy="no-referrer"
        onLoad={() => setOutcome({ url, ok: true })}
        onError={() => setOutcome({ url, ok: false })}
      />
    </>
  );
}
