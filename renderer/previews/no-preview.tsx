import { isOpenableDocument } from "../../shared/conversation/index.ts";
import { Button, EmptyState } from "../ui-kit/index.ts";
import { PreviewFrame } from "./frame.tsx";
import { usePreviewHost } from "./host.ts";
import styles from "./previews.module.css";
import type { PreviewProps } from "./source.ts";
import { t } from "./texts.ts";
import { openLocalInDefaultApp } from "./toolbar/items.ts";

export function OpenExternalButton({ source }: PreviewProps) {
  const host = usePreviewHost();
  if (!isOpenableDocument(source.path)) return null;
  return (
    <Button variant="primary" onClick={() => openLocalInDefaultApp(host, source)}>
      {t.openExternal()}
    </Button>
  );
}

export function NoPreview({ source }: PreviewProps) {
  return (
    <PreviewFrame>
      <EmptyState
        icon="file"
        title={t.noPreview()}
        description={isOpenableDocument(source.path) ? t.noPreviewHint() : undefined}
        action={<OpenExternalButton source={source} />}
        className={styles.notice}
      />
    </PreviewFrame>
  );
}
