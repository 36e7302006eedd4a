/** Puts a presentation online, and shows its link and codes. */
import { useEffect, useState } from "react";
import { errorMessage, fileNameOf } from "../../../../shared/index.ts";
import { Button, Dialog, EmptyState, IconButton, Spinner, TextInput, toast } from "../../../ui-kit/index.ts";
import { writeClipboardText } from "../../desktop/index.ts";
import { reportErrorToast } from "../../notices/index.ts";
import { copyPngImage, savePngImage } from "./png-transfer.ts";
import styles from "./share.module.css";
import { type Share, shareFile } from "./share-client.ts";
import { ShareFileCard } from "./share-file-card.tsx";
import { t } from "./texts.ts";

export interface Shared {
  readonly threadId: string;
  readonly path: string;
}

type Outcome = { readonly share: Share } | { readonly failure: string };

export function ShareDialog({ threadId, path, close }: Shared & { readonly close: () => void }) {
  const [outcome, setOutcome] = useState<Outcome>();
  const [attempt, setAttempt] = useState(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each attempt shares anew
  useEffect(() => {
    const run = new AbortController();
    setOutcome(undefined);
    shareFile(threadId, path, run.signal).then(
      (share) => setOutcome({ share }),
      (error) => run.signal.aborted || setOutcome({ failure: errorMessage(error) }),
    );
    return () => run.abort();
  }, [threadId, path, attempt]);
  const name = fileNameOf(path);
  return (
    <Dialog title={t.share()} description={t.intro()} width={520} onClose={close}>
      <ShareFileCard name={name} />
      {!outcome && (
        <p role="status" className={styles.preparing}>
          <Spinner decorative />
          {t.preparing()}
        </p>
      )}
      {outcome && "failure" in outcome && (
        <EmptyState
          icon="warning"
          title={t.failed()}
          description={outcome.failure}
          action={<Button onClick={() => setAttempt(attempt + 1)}>{t.retry()}</Button>}
        />
      )}
      {outcome && "share" in outcome && <Codes share={outcome.share} name={name} />}
    </Dialog>
  );
}

function Codes({ share, name }: { readonly share: Share; readonly name: string }) {
  const copyLink = async () => (await writeClipboardText(share.url)) && toast(t.copied(), { tone: "success" });
  return (
    <>
      <div className={styles.link}>
        <TextInput aria-label={t.link()} value={share.url} readOnly onFocus={({ target }) => target.select()} />
        <Button onClick={copyLink}>{t.copyLink()}</Button>
      </div>
      <div className={styles.codes}>
        <Code label={t.scan()} png={share.qrCode} name={name} />
        {share.miniProgramCode && <Code label={t.miniProgram()} png={share.miniProgramCode} name={name} />}
      </div>
    </>
  );
}

function Code({ label, png, name }: { readonly label: string; readonly png: Blob; readonly name: string }) {
  const [url, setUrl] = useState<string>();
  useEffect(() => {
    const address = URL.createObjectURL(png);
    setUrl(address);
    return () => URL.revokeObjectURL(address);
  }, [png]);
  const report = (error: unknown) => reportErrorToast(error, { fallbackTitle: t.pictureFailed() });
  const copy = () => copyPngImage(png).then(() => toast(t.copied(), { tone: "success" }), report);
  const fileName = `${name.replace(/\.[^.]+$/, "")} ${label}.png`;
  const save = () =>
    savePngImage(png, fileName).then((isSaved) => isSaved && toast(t.saved(), { tone: "success" }), report);
  return (
    <figure className={styles.code}>
      <img src={url} alt={label} width={176} height={176} />
      <figcaption>
        <span>{label}</span>
        <IconButton icon="copy" label={`${t.copyPicture()}：${label}`} onClick={copy} />
        <IconButton icon="download" label={`${t.savePicture()}：${label}`} onClick={save} />
      </figcaption>
    </figure>
  );
}
