/** Puts something online, and shows its link and codes. */
import { type ReactNode, useEffect, useState } from "react";
import { Button, Dialog, EmptyState, IconButton, Spinner, TextInput, toast } from "../../ui-kit/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { copyPngImage, savePngImage } from "./png-transfer.ts";
import styles from "./share.module.css";
import type { ShareRequest } from "./share-client.ts";
import type { ShareCodes } from "./share-codes.ts";
import { copyShareLink, openShareLink } from "./share-link.ts";
import { t } from "./texts.ts";
import { useShare } from "./use-share.ts";

interface ShareDialogProps {
  readonly request: ShareRequest;
  /** For the names of its pictures. */
  readonly name: string;
  readonly intro: string;
  /** Shows what is shared. */
  readonly subject?: ReactNode;
  readonly close: () => void;
}

export function ShareDialog({ request, name, intro, subject, close }: ShareDialogProps) {
  const [outcome, retry] = useShare(request);
  return (
    <Dialog title={t.share()} description={intro} width={520} onClose={close}>
      {subject}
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
          description={outcome.failure.message}
          action={<Button onClick={retry}>{t.retry()}</Button>}
        />
      )}
      {outcome && "share" in outcome && <Ways url={outcome.share.shareUrl} codes={outcome.codes} name={name} />}
    </Dialog>
  );
}

interface WaysProps {
  readonly url: string;
  readonly codes: ShareCodes;
  readonly name: string;
}

function Ways({ url, codes, name }: WaysProps) {
  return (
    <>
      <div className={styles.link}>
        <TextInput aria-label={t.link()} value={url} readOnly onFocus={({ target }) => target.select()} />
        <Button onClick={() => copyShareLink(url)}>{t.copyLink()}</Button>
        <IconButton icon="externalLink" label={t.openLink()} onClick={() => openShareLink(url)} />
      </div>
      <div className={styles.codes}>
        <Code label={t.scan()} png={codes.qrCode} name={name} />
        {codes.miniProgramCode && <Code label={t.miniProgram()} png={codes.miniProgramCode} name={name} />}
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
