import { useEffect, useState } from "react";
import { PreviewFrame, WhenLoaded } from "./frame.tsx";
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

function PdfFrame({ pdf, title }: { readonly pdf: Blob; readonly title: string }) {
  const [url, setUrl] = useState<string>();
  useEffect(() => {
    const made = URL.createObjectURL(pdf);
    setUrl(made);
    return () => URL.revokeObjectURL(made);
  }, [pdf]);
  if (!url) return null;
  const src = `${url}#toolbar=0&navpanes=0&scrollbar=0&view=FitH`;
  return (
    <div className={styles.pdf}>
      <iframe key={url} title={title} src={src} className={styles.page} />
    </div>
  );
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
