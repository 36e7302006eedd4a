import { type ComponentType, useEffect } from "react";
import { routePath, SKILL_DOCUMENT } from "../../../../shared/conversation/index.ts";
import { isSamePath } from "../../../../shared/index.ts";
import { Button, Spinner, Tag } from "../../../ui-kit/index.ts";
import { FileFace, fileKindName, fileTitle, formatFileKindLabel } from "../../file-face/index.ts";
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
import { SaveAsWord } from "./save-as-word.tsx";
import { type FileMeta, useFileMeta } from "./use-file-meta.ts";

export interface FileCardProps {
  readonly threadId: string;
  readonly entry: GeneratedFileEntry;
  /** Offered for the document of a skill, by its path. */
  readonly AddSkill?: ComponentType<{
    readonly path: string;
    readonly projectPath: string | undefined;
    readonly className?: string | undefined;
  }>;
  /** Of an audio file. */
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
              <AddSkill path={path} projectPath={projectPath} className={styles.act} />
            ) : kind === "markdown" ? (
              <SaveAsWord path={path} projectPath={projectPath} />
            ) : (
              !isPlayable && (
                <Button variant="link" className={styles.act} onClick={open}>
                  {t.open()}
                </Button>
              )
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
