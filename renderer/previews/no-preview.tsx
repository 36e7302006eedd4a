import { isOpenableDocument } from "../../shared/conversation/index.ts";
import { extensionOf } from "../rich-content/index.ts";
import { EmptyState } from "../ui-kit/index.ts";
import { OpenExternalButton, PreviewFrame } from "./frame.tsx";
import styles from "./previews.module.css";
import type { PreviewProps } from "./source.ts";
import { t } from "./texts.ts";

/** Newer formats that can be read, for formats that can't. */
const READABLE_AS: Readonly<Record<string, string>> = {
  doc: "DOCX",
  dot: "DOCX",
  ppt: "PPTX",
  pot: "PPTX",
  heic: "JPEG",
  heif: "JPEG",
};

function hintFor(name: string): string {
  const extension = extensionOf(name);
  const target = READABLE_AS[extension];
  return target ? t.unreadableHint({ format: extension.toUpperCase(), target }) : t.noPreviewHint();
}

export function NoPreview({ source }: PreviewProps) {
  return (
    <PreviewFrame>
      <EmptyState
        icon="file"
        title={t.noPreview()}
        description={isOpenableDocument(source.path) ? hintFor(source.name) : undefined}
        action={<OpenExternalButton />}
        className={styles.notice}
      />
    </PreviewFrame>
  );
}
