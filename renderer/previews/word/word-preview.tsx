import { useEffect, useState } from "react";
import { askWorker, WorkerFailure } from "../../rich-content/index.ts";
import { CodeView } from "../code/code-view.tsx";
import { PreviewFrame, WhenLoaded } from "../frame.tsx";
import { usePreviewHost } from "../host.ts";
import styles from "../previews.module.css";
import { usePreviewBytes } from "../reading.ts";
import type { PreviewProps } from "../source.ts";
import { t } from "../texts.ts";
import { drawDocument, EMPTY_PAGE } from "./drawn-document.ts";
import type { ReadWord } from "./reader.worker.ts";
import { placeTabs } from "./tabs.ts";

const LOOKING_MS = 30_000;

/** Reduces pages that are wider than the frame. */
function fitToWidth(root: HTMLElement): void {
  const widest = Math.max(1, ...Array.from(root.querySelectorAll("section"), (page) => page.offsetWidth));
  root.style.zoom = String(Math.min(1, root.ownerDocument.body.clientWidth / widest) || 1);
}

/**
 * A frame with the rendered document. It isolates the document's styles, and can't run scripts or load files. Its
 * content is set from here.
 */
function Paper({ root, title }: { readonly root: HTMLElement; readonly title: string }) {
  const { openLink } = usePreviewHost();
  const [frame, setFrame] = useState<HTMLIFrameElement>();
  useEffect(() => {
    const page = frame?.contentDocument;
    if (!page) return;
    page.body.replaceChildren(root);
    placeTabs(root);
    for (const link of root.querySelectorAll("a[href]")) link.addEventListener("click", follow);
    function follow(this: Element, event: Event) {
      event.preventDefault();
      const href = this.getAttribute("href") ?? "";
      if (!href.startsWith("#")) openLink(href);
      else page?.getElementById(href.slice(1))?.scrollIntoView();
    }
    fitToWidth(root);
    const observer = new ResizeObserver(() => fitToWidth(root));
    observer.observe(frame);
    return () => {
      observer.disconnect();
      for (const link of root.querySelectorAll("a[href]")) link.removeEventListener("click", follow);
    };
  }, [frame, root, openLink]);
  return (
    <iframe
      title={title}
      sandbox="allow-same-origin"
      srcDoc={EMPTY_PAGE}
      className={styles.page}
      data-stage
      onLoad={({ currentTarget }) => setFrame(currentTarget)}
    />
  );
}

export function WordPreview({ source }: PreviewProps) {
  return (
    <PreviewFrame>
      <WhenLoaded loaded={usePreviewBytes(source, renderWordDocument)}>
        {(content) =>
          typeof content === "string" ? (
            <CodeView name="" label={source.name} text={content} />
          ) : (
            <Paper root={content} title={source.name} />
          )
        }
      </WhenLoaded>
    </PreviewFrame>
  );
}

/** Only a page can lay a document out, and is blocked meanwhile. So a worker does as much as possible before. */
async function readWord(bytes: ArrayBuffer, signal: AbortSignal): Promise<ReadWord> {
  const worker = new Worker(new URL("./reader.worker.ts", import.meta.url), { type: "module" });
  return askWorker<ReadWord>(worker, bytes, { ms: LOOKING_MS, signal }).catch((failure) => {
    signal.throwIfAborted();
    return failure instanceof WorkerFailure && failure.isLate ? { isLarge: true, text: "" } : { isLarge: false };
  });
}

/** Renders the pages of a document. If it is too large, only its text is shown. */
async function renderWordDocument(bytes: ArrayBuffer, signal: AbortSignal): Promise<HTMLElement | string> {
  const read = await readWord(bytes, signal);
  if (read.isLarge) return read.text || Promise.reject(new Error(t.tooLarge()));
  return drawDocument(read.document ?? bytes).catch((cause) => {
    throw new Error(t.badWord(), { cause });
  });
}
