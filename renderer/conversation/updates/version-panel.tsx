import { useState } from "react";
import { Button, ProgressBar } from "../../ui-kit/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { cancelUpdateDownload, requestUpdateInstall, startUpdateDownload, useDownloadOf } from "./download.ts";
import { formatReleaseDate, stripReleaseNotesHeader, type VersionNews } from "./news.ts";
import { t } from "./texts.ts";
import styles from "./updates.module.css";

/** Shows what is new in a version, and offers to install it. */
export function VersionUpdatePanel({ news }: { readonly news: VersionNews }) {
  const { lastversion: version, releasedAt, description } = news;
  return (
    <div className={styles.panel}>
      <strong>{t.version({ version })}</strong>
      {releasedAt && <small>{t.released({ date: formatReleaseDate(releasedAt) })}</small>}
      {description && <p className={styles.notes}>{stripReleaseNotesHeader(description)}</p>}
      <Download version={version} />
    </div>
  );
}

function Download({ version }: { readonly version: string }) {
  const { taskId, progress } = useDownloadOf(version);
  const [isInstalling, setInstalling] = useState(false);
  const start = () => startUpdateDownload(version);
  async function install() {
    setInstalling(true);
    await requestUpdateInstall();
    setInstalling(false);
  }
  if (progress?.status === "completed") {
    return (
      <Button variant="primary" loading={isInstalling} onClick={install}>
        {t.install()}
      </Button>
    );
  }
  if (progress?.status === "downloading") {
    const { receivedBytes, totalBytes } = progress;
    return (
      <div className={styles.progress}>
        <ProgressBar label={t.downloading()} value={totalBytes > 0 ? receivedBytes / totalBytes : 0} />
        <Button onClick={() => cancelUpdateDownload().catch(reportErrorToast)}>{t.cancel()}</Button>
      </div>
    );
  }
  return (
    <>
      {progress?.status === "error" && <p role="alert">{progress.errorMessage || t.downloadFailed()}</p>}
      <Button variant="primary" icon="download" loading={taskId !== "" && !progress} onClick={start}>
        {progress ? t.retry() : t.download()}
      </Button>
    </>
  );
}
