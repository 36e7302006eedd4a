import { PreviewFrame, WhenLoaded } from "../frame.tsx";
import { usePreviewHost } from "../host.ts";
import { NoPreview } from "../no-preview.tsx";
import { usePreviewText } from "../reading.ts";
import type { PreviewProps } from "../source.ts";
import { t } from "../texts.ts";
import { buildCopyToolbarItem } from "../toolbar/items.ts";
import { CodeView } from "./code-view.tsx";

export function CodePreview({ source }: PreviewProps) {
  const host = usePreviewHost();
  const text = usePreviewText(source);
  if (text.status === "error" && text.code === "NOT_TEXT") return <NoPreview source={source} />;
  return (
    <PreviewFrame items={text.status === "ok" ? [buildCopyToolbarItem(host, text.value, t.code())] : []}>
      <WhenLoaded loaded={text}>{(value) => <CodeView name={source.name} text={value} />}</WhenLoaded>
    </PreviewFrame>
  );
}
