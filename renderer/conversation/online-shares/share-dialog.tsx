/** Publishes something, and shows its link and codes. */
import { type ReactNode, useEffect, useState } from "react";
import { Button, Dialog, EmptyState, IconButton, Spinner, TextInput, toast } from "../../ui-kit/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { SharePendingError } from "./errors.ts";
import { decodeMiniProgramCode, rasterizeQrSvg } from "./pictures.ts";
import { copyPngImage, savePngImage } from "./png-transfer.ts";
import { buildShareQrSvg } from "./qr-svg.ts";
import styles from "./share.module.css";
import {
  createShare,
  finishShareCreation,
  requestShareMiniProgramCode,
  type ShareRequest,
  type ShareResult,
} from "./share-client.ts";
import { copyShareLink, openShareLink } from "./share-link.ts";
import { t } from "./texts.ts";

interface ShareDialogProps {
  readonly request: ShareRequest;
  /** The name for the files of the codes. */
  readonly name: string;
  readonly intro: string;
  /** Shows what is being published. */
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

type Outcome = { readonly share: ShareResult; readonly codes: ShareCodes } | { readonly failure: Error };

/**
 * Publishes what `request` names, and again after each retry. Something that is online already isn't published twice.
 */
function useShare(request: ShareRequest | undefined): [outcome: Outcome | undefined, retry: () => void] {
  const [outcome, setOutcome] = useState<Outcome>();
  const [pending, setPending] = useState<SharePendingError>();
  const [attempt, setAttempt] = useState(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each attempt shares anew, and knows of the one before it
  useEffect(() => {
    if (!request) return;
    const run = new AbortController();
    const { signal } = run;
    async function share(sought: ShareRequest) {
      const result = pending
        ? await finishShareCreation(pending.created, pending.accountKey, signal)
        : await createShare(sought, signal);
      return { share: result, codes: await makeShareCodes(result, signal) };
    }
    setOutcome(undefined);
    share(request).then(setOutcome, (failure) => {
      if (signal.aborted) return;
      setPending(failure instanceof SharePendingError ? failure : undefined);
      setOutcome({ failure });
    });
    return () => run.abort();
  }, [request, attempt]);
  return [outcome, () => setAttempt(attempt + 1)];
}

/** Pictures of codes that lead to the share. */
interface ShareCodes {
  readonly qrCode: Blob;
  /** Undefined if the share has no such code. */
  readonly miniProgramCode: Blob | undefined;
}

async function miniProgramCode(shareId: string, signal: AbortSignal): Promise<Blob> {
  return (await decodeMiniProgramCode(await requestShareMiniProgramCode(shareId, signal), signal)).png;
}

async function makeShareCodes({ shareId, shareUrl }: ShareResult, signal: AbortSignal): Promise<ShareCodes> {
  const [qrCode, ownCode] = await Promise.all([
    rasterizeQrSvg(buildShareQrSvg(shareUrl), signal),
    miniProgramCode(shareId, signal).catch(() => undefined),
  ]);
  return { qrCode, miniProgramCode: ownCode };
}
