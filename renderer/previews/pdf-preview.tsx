import { type CSSProperties, useEffect, useEffectEvent, useRef, useState } from "react";
import { isRecord } from "../../shared/index.ts";
import { classNames } from "../ui-kit/index.ts";
import { PreviewFailure, PreviewFrame, PreviewLoading, WhenLoaded } from "./frame.tsx";
import styles from "./previews.module.css";
import { usePreviewBytes } from "./reading.ts";
import type { PreviewProps } from "./source.ts";
import { t } from "./texts.ts";

/** Readers look this far for the mark. */
const HEADER_BYTES = 1024;

/** Its type is ours to say: whatever the bytes are, the browser gives them to its PDF viewer alone. */
function asPdf(bytes: ArrayBuffer): Blob {
  if (!new TextDecoder("latin1").decode(bytes.slice(0, HEADER_BYTES)).includes("%PDF-")) throw new Error(t.badPdf());
  return new Blob([bytes], { type: "application/pdf" });
}

/** Not every browser's viewer says when it shows the document, and companies may have it switched off. */
const LONGEST_START_MS = 3000;
const isSilent = () => /\bEdg\//.test(navigator.userAgent) || !navigator.pdfViewerEnabled;

/**
 * A small file can describe a drawing without end. The viewer then answers nobody, and takes more and more memory until
 * it is taken away. Questions are counted rather than seconds, since the computer may have slept.
 */
const QUESTION_MS = 4000;
const MAX_UNANSWERED = 5;

interface ViewerProps {
  readonly url: string;
  readonly title: string;
  readonly onStuck: () => void;
}

/** The viewer is black until it has the document, and tells only whoever has written to it. An `iframe` takes no post. */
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
      // Nothing else is answered until somebody has typed it.
      if (data.type === "passwordPrompted") clearInterval(questions);
      if (data.type !== "viewport") return;
      const [rim, width] = [Number(data.pageX), Number(data.pageWidth)];
      setPaper({ "--rim": `${rim}px`, "--paper-end": `${rim + width}px` } as CSSProperties);
    }
    const questions = setInterval(ask, QUESTION_MS);
    addEventListener("message", follow);
    ask();
    const timer = setTimeout(show, LONGEST_START_MS);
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
