import { type ComponentProps, type ComponentType, lazy, Suspense, useCallback, useMemo, useState } from "react";
import { fileNameOf, MIB } from "../../shared/index.ts";
import { parseInferenceReference } from "../../shared/reports/index.ts";
import { ErrorBoundary } from "../ui-kit/index.ts";
import { CodePreview, PlainPreview } from "./code/index.ts";
import { PreviewFailure, PreviewFrame, PreviewLoading } from "./frame.tsx";
import { type History, stepBack, stepForward, visit } from "./history.ts";
import { usePreviewHost } from "./host.ts";
import { HtmlPreview } from "./html/html-preview.tsx";
import { ImagePreview } from "./image/image-preview.tsx";
import { NoPreview } from "./no-preview.tsx";
import { PdfPreview } from "./pdf-preview.tsx";
import { type PreviewKind, previewKindOf } from "./preview-kind.ts";
import { useLoaded } from "./reading.ts";
import { type PreviewSession, PreviewSessionProvider } from "./session.ts";
import type { PreviewFile, PreviewProps } from "./source.ts";
import { t } from "./texts.ts";

const MediaPreview = lazy(async () => ({ default: (await import("./media/index.ts")).MediaPreview }));
const InferencePreview = lazy(async () => ({
  default: (await import("./inference/inference-preview.tsx")).InferencePreview,
}));

const VIEWS: Record<PreviewKind, ComponentType<PreviewProps>> = {
  text: CodePreview,
  markdown: lazy(async () => ({ default: (await import("./markdown/index.ts")).MarkdownPreview })),
  html: HtmlPreview,
  image: ImagePreview,
  audio: MediaPreview,
  video: MediaPreview,
  pdf: PdfPreview,
  word: lazy(async () => ({ default: (await import("./word/word-preview.tsx")).WordPreview })),
  workbook: lazy(async () => ({ default: (await import("./workbook/workbook-preview.tsx")).WorkbookPreview })),
  none: NoPreview,
};

/**
 * Larger Markdown files would block the page for seconds. They are shown as plain text, of which only the visible lines
 * are rendered.
 */
const MARKDOWN_MAX_BYTES = MIB;

function viewOf({ path, name, size }: PreviewProps["source"]): ComponentType<PreviewProps> {
  if (parseInferenceReference(path)) return InferencePreview;
  const kind = previewKindOf(name);
  return kind === "markdown" && size > MARKDOWN_MAX_BYTES ? PlainPreview : VIEWS[kind];
}

const LOADING = (
  <PreviewFrame>
    <PreviewLoading />
  </PreviewFrame>
);

function Failed(failure: ComponentProps<typeof PreviewFailure>) {
  return (
    <PreviewFrame>
      <PreviewFailure {...failure} />
    </PreviewFrame>
  );
}

/**
 * Requests the time and size of the file whenever it may have changed. The preview reads the file again only if one of
 * them has.
 */
function FileView({ file, projectRevision, refreshes }: PreviewSession) {
  const { path, projectPath, name } = file;
  const { call } = usePreviewHost();
  const meta = useLoaded(
    // biome-ignore lint/correctness/useExhaustiveDependencies: a new revision of the project repeats the request
    useCallback(
      async (signal) => {
        const { generatedAt, size } = await call("fileMeta", { body: { path, projectPath } }, { signal });
        return { size, revision: `${generatedAt}.${size}.${refreshes}` };
      },
      [call, path, projectPath, projectRevision, refreshes],
    ),
  );
  const { size = 0, revision = "" } = meta.status === "ok" ? meta.value : {};
  const source = useMemo(
    () => ({ path, projectPath, name, size, revision }),
    [path, projectPath, name, size, revision],
  );
  if (meta.status === "loading") return LOADING;
  if (meta.status === "error") return <Failed message={meta.message} isMissing />;
  const View = viewOf(source);
  return (
    <ErrorBoundary logAs="A preview failed" resetKey={source} fallback={<Failed message={t.loadFailed()} />}>
      <Suspense fallback={LOADING}>
        <View source={source} />
      </Suspense>
    </ErrorBoundary>
  );
}

interface FilePreviewProps {
  /** The file. Another file needs another `key`. */
  readonly file: PreviewFile;
  /** Changes whenever files of the project may have changed. */
  readonly changes?: string;
  /** Hides the toolbar. */
  readonly isBare?: boolean;
  /** Shows the newer version that is waiting, if there is one. */
  readonly showNewest?: (() => void) | undefined;
  /**
   * Reports whether a page contains input that would be lost if it was loaded again. The function must keep its
   * identity.
   */
  readonly onHalfFilled?: (isHalfFilled: boolean) => void;
}

const ignore = () => {};

/** Shows a file with the preview for its kind and a toolbar, in a flex column. */
export function FilePreview({
  file: first,
  changes = "",
  isBare = false,
  showNewest,
  onHalfFilled = ignore,
}: FilePreviewProps) {
  const [history, setHistory] = useState<History<PreviewFile>>({ back: [], current: first, forward: [] });
  const [refreshes, setRefreshes] = useState(0);
  const session = useMemo((): PreviewSession => {
    const file = history.current;
    const going = (to?: History<PreviewFile>) => to && (() => setHistory(to));
    return {
      file,
      projectRevision: changes,
      refreshes,
      refresh: showNewest ?? (() => setRefreshes(refreshes + 1)),
      isOutdated: showNewest !== undefined,
      noteHalfFilled: onHalfFilled,
      navigateTo: (path) => setHistory(visit(history, { ...file, path, name: fileNameOf(path) })),
      goBack: going(stepBack(history)),
      goForward: going(stepForward(history)),
      isBare,
    };
  }, [history, changes, refreshes, isBare, showNewest, onHalfFilled]);
  return (
    <PreviewSessionProvider value={session}>
      <FileView key={session.file.path} {...session} />
    </PreviewSessionProvider>
  );
}
