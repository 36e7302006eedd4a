import { type ComponentType, type ReactNode, useEffect, useState } from "react";
import { routePath, SKILL_DOCUMENT } from "../../../../shared/conversation/index.ts";
import { folderOf, isSamePath, stemOf } from "../../../../shared/index.ts";
import { citationsPathOf, parseReportCitations, sourceTitlesOf } from "../../../../shared/reports/index.ts";
import { exportMessages } from "../../../rich-content/index.ts";
import { Button, Spinner, Tag } from "../../../ui-kit/index.ts";
import { BackendError, callBackend } from "../../backend-access/index.ts";
import { isDesktopApp } from "../../desktop/index.ts";
import { readAiMark, saveDocument, withAiMark } from "../../exports/index.ts";
import { FileFace, fileKindName, fileTitle, formatFileKindLabel } from "../../file-face/index.ts";
import { reportErrorToast } from "../../notices/index.ts";
import { openThreadFile, useHtmlHoverPrefetch } from "../../previews/index.ts";
import { formatMoment } from "../../screen-kit/index.ts";
import { useThread } from "../../threads/index.ts";
import { expectWorkbook } from "../../workbooks/index.ts";
import { FileMenu } from "../file-menu.tsx";
import type { GeneratedFileEntry } from "../generated-files.ts";
import { useShownPath } from "../shown-file.ts";
import { t } from "../texts.ts";
import styles from "./cards.module.css";
import { FilePicture } from "./file-picture.tsx";

const RETRY_PAUSE_MS = 1500;
const MAX_RETRIES = 3;

export interface FileCardProps {
  readonly threadId: string;
  readonly entry: GeneratedFileEntry;
  /** Offers to add a skill that an agent has written. It is shown for the skill's document. */
  readonly AddSkill?: ComponentType<{
    readonly path: string;
    readonly projectPath: string | undefined;
    readonly className?: string | undefined;
    /** Takes the place of the button after the skill was added. */
    readonly children: ReactNode;
  }>;
  /** The path of an audio file's cover. */
  readonly coverPath?: string;
}

const addressOf = (path: string) => routePath("streamFile", { query: { path } });

function describe(path: string, meta: FileMeta) {
  if (meta.status === "missing") return t.missing();
  if (meta.status !== "exists") return fileKindName(path);
  return (
    <span title={formatFileKindLabel(path, meta.size)}>
      {`${fileKindName(path)} · ${formatMoment(meta.generatedAt)}`}
    </span>
  );
}

export function FileCard({ threadId, entry, coverPath, AddSkill }: FileCardProps) {
  const { name, path, kind, role } = entry;
  const meta = useFileMeta(entry);
  const isShown = isSamePath(useShownPath(threadId), path);
  const projectPath = useThread(threadId)?.projectPath;
  const prefetch = useHtmlHoverPrefetch(path, projectPath);
  useEffect(() => expectWorkbook(path), [path]);
  if (kind === "audio" && meta.status === "checking") {
    return (
      <div className={styles.audioLoading} data-testid="audio-player-card-loading">
        <Spinner decorative />
        {t.audioLoading()}
      </div>
    );
  }
  const cover = coverPath && <img src={addressOf(coverPath)} alt="" className={styles.cover} />;
  const picture =
    meta.status === "exists" ? (
      <FilePicture entry={entry} changedAt={meta.generatedAt} projectPath={projectPath} />
    ) : (
      meta.status === "checking" && <span className={styles.page} />
    );
  const open = () => openThreadFile(threadId, path, { userInitiated: true });
  const openButton = (
    <Button variant="link" className={styles.act} onClick={open}>
      {t.open()}
    </Button>
  );
  const isPlayable = kind === "audio" && meta.status === "exists";
  return (
    <div className={styles.card} data-shown={isShown} data-status={meta.status} data-playable={isPlayable}>
      <div className={styles.head}>
        <button type="button" aria-current={isShown} className={styles.open} {...prefetch} onClick={open}>
          <FileFace name={name} title={fileTitle(name)} icon={cover || picture || undefined}>
            {describe(path, meta)}
          </FileFace>
          {(role === "source" || role === "modified") && <Tag size="sm">{t[role]()}</Tag>}
        </button>
        {meta.status !== "missing" && (
          <>
            {AddSkill && name === SKILL_DOCUMENT ? (
              <AddSkill path={path} projectPath={projectPath} className={styles.act}>
                {openButton}
              </AddSkill>
            ) : kind === "markdown" ? (
              <SaveAsWord path={path} projectPath={projectPath} />
            ) : (
              !isPlayable && openButton
            )}
            <FileMenu threadId={threadId} name={name} path={path} />
          </>
        )}
      </div>
      {isPlayable && (
        // biome-ignore lint/a11y/useMediaCaption: its lyrics show in the preview
        <audio key={meta.generatedAt} controls preload="metadata" aria-label={name} src={addressOf(path)} />
      )}
    </div>
  );
}

interface SaveAsWordProps {
  readonly path: string;
  readonly projectPath: string | undefined;
}

async function save({ path, projectPath }: SaveAsWordProps): Promise<void> {
  const body = { paths: [path, citationsPathOf(path)], projectPath };
  const [file, companion] = (await callBackend("readTexts", { body })).results;
  if (!file?.ok) throw new Error(t.missing());
  const citations = companion?.ok ? parseReportCitations(companion.content) : undefined;
  const sourceTitles = citations && sourceTitlesOf(citations);
  const title = stemOf(path);
  const messages = [{ content: withAiMark(file.content, await readAiMark()) }];
  const fileUrl = (linked: string) => routePath("streamFile", { query: { path: linked, projectPath } });
  const content = await exportMessages("docx", { messages, title, sourceTitles, fileUrl, basePath: folderOf(path) });
  await saveDocument({ format: "docx", name: title, content }, t.savedAsWord());
}

/** Saves a report as a Word document. */
function SaveAsWord(props: SaveAsWordProps) {
  const [isSaving, setSaving] = useState(false);
  if (!isDesktopApp()) return null;
  async function run() {
    setSaving(true);
    try {
      await save(props);
    } catch (error) {
      reportErrorToast(error, { fallbackTitle: t.notSavedAsWord() });
    }
    setSaving(false);
  }
  return (
    <Button variant="link" className={styles.act} loading={isSaving} onClick={run}>
      {t.saveAsWord()}
    </Button>
  );
}

type FileMeta =
  | { readonly status: "checking" | "missing" | "error" }
  | { readonly status: "exists"; readonly generatedAt: number; readonly size: number };

/**
 * Loads a file's size and time. It does so again after each delivery, and a few times if the backend doesn't answer.
 */
function useFileMeta({ path, fallbackGeneratedAt }: GeneratedFileEntry): FileMeta {
  const [meta, setMeta] = useState<FileMeta>({ status: "checking" });
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new delivery is a reason to ask again
  useEffect(() => {
    const life = new AbortController();
    let timer: ReturnType<typeof setTimeout> | undefined;
    async function load(retriesLeft: number) {
      try {
        setMeta({ status: "exists", ...(await callBackend("fileMeta", { body: { path } }, { signal: life.signal })) });
      } catch (error) {
        if (life.signal.aborted) return;
        const status = error instanceof BackendError ? error.status : 0;
        if (retriesLeft > 0 && (status === 0 || status >= 500))
          timer = setTimeout(load, RETRY_PAUSE_MS, retriesLeft - 1);
        else setMeta({ status: status === 404 ? "missing" : "error" });
      }
    }
    void load(MAX_RETRIES);
    return () => {
      life.abort();
      clearTimeout(timer);
    };
  }, [path, fallbackGeneratedAt]);
  return meta;
}
