import { type CSSProperties, useEffect, useEffectEvent, useRef, useState } from "react";
import { isRecord } from "../../shared/index.ts";
import { classNames } from "../ui-kit/index.ts";
import { PreviewFailure, PreviewFrame, PreviewLoading, WhenLoaded } from "./frame.tsx";
import styles from "./previews.module.css";
import { usePreviewBytes } from "./reading.ts";
import type { PreviewProps } from "./source.ts";
import { t } from "./texts.ts";

/** The range in which PDF readers search for the signature. */
const HEADER_BYTES = 1024;

/** The type is always set to PDF. So the browser opens the file in its PDF viewer, whatever its content is. */
function asPdf(bytes: ArrayBuffer): Blob {
  if (!new TextDecoder("latin1").decode(bytes.slice(0, HEADER_BYTES)).includes("%PDF-")) throw new Error(t.badPdf());
  return new Blob([bytes], { type: "application/pdf" });
}

/**
 * The maximum time for the start of the viewer. Some browsers don't report when it shows the document, and it may be
 * disabled by a company's policy.
 */
const MAX_START_MS = 3000;
const isSilent = () => /\bEdg\//.test(navigator.userAgent) || !navigator.pdfViewerEnabled;

/**
 * A small file can describe an endless drawing. The viewer then stops responding and uses more and more memory until it
 * is removed. This is detected by unanswered messages instead of elapsed time, since the computer may have been asleep.
 */
const QUESTION_MS = 4000;
const MAX_UNANSWERED = 5;

interface ViewerProps {
  readonly url: string;
  readonly title: string;
  readonly onStuck: () => void;
}

/**
 * The browser's PDF viewer. It is black until it has loaded the document, and reports its state only in response to
 * messages. An `iframe` can't receive these, so this is an `embed`.
 */
function Viewer({ url, title, onStuck }: ViewerProps) {
  const viewer = useRef<HTMLEmbedElement & { postMessage?(message: unknown, origin: string): void }>(null);
  const [isThere, setThere] = useState(false);
  const [paper, setPaper] = useState<CSSProperties>();
  const stuck = useEffectEvent(onStuck);
  useEffect(() => {
    const show = () => setThere(true);
    let unanswered = 0;
    function ask() {
      if (!viewer.current?.postMessage) return;
      if (unanswered === MAX_UNANSWERED && !isSilent()) return stuck();
      unanswered++;
      viewer.current.postMessage({ type: "getSelectedText" }, "*");
    }
    function follow({ data }: MessageEvent) {
      if (!isRecord(data)) return;
      unanswered = 0;
      if (data.type === "documentLoaded") show();
      // The viewer doesn't answer other messages until the password is entered.
      if (data.type === "passwordPrompted") clearInterval(questions);
      if (data.type !== "viewport") return;
      const [rim, width] = [Number(data.pageX), Number(data.pageWidth)];
      setPaper({ "--rim": `${rim}px`, "--paper-end": `${rim + width}px` } as CSSProperties);
    }
    const questions = setInterval(ask, QUESTION_MS);
    addEventListener("message", follow);
    ask();
    const timer = setTimeout(show, MAX_START_MS);
    return () => {
      clearInterval(questions);
      removeEventListener("message", follow);
      clearTimeout(timer);
    };
  }, []);
  const src = `${url}#toolbar=0&navpanes=0&scrollbar=0&view=FitH`;
  return (
    <div className={styles.pdf} style={paper}>
      {!isThere && (
        <div className={styles.beneath}>
          <PreviewLoading />
        </div>
      )}
      <embed
        ref={viewer}
        type="application/pdf"
        title={title}
        src={src}
        className={classNames(styles.page, !isThere && styles.unseen)}
      />
    </div>
  );
}

function PdfFrame({ pdf, title }: { readonly pdf: Blob; readonly title: string }) {
  const [url, setUrl] = useState<string>();
  const [stuckUrl, setStuckUrl] = useState<string>();
  useEffect(() => {
    const made = URL.createObjectURL(pdf);
    setUrl(made);
    return () => URL.revokeObjectURL(made);
  }, [pdf]);
  if (url && url === stuckUrl) return <PreviewFailure message={t.endlessPdf()} />;
  return url && <Viewer key={url} url={url} title={title} onStuck={() => setStuckUrl(url)} />;
}

export function PdfPreview({ source }: PreviewProps) {
  return (
    <PreviewFrame>
      <WhenLoaded loaded={usePreviewBytes(source, asPdf)}>
        {(pdf) => <PdfFrame pdf={pdf} title={source.name} />}
      </WhenLoaded>
    </PreviewFrame>
  );
}
