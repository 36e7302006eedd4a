import { PreviewFrame, WhenLoaded } from "../frame.tsx";
import { usePreviewHost } from "../host.ts";
import { NoPreview } from "../no-preview.tsx";
import { usePreviewText } from "../reading.ts";
import type { PreviewProps } from "../source.ts";
import { t } from "../texts.ts";
import { buildCopyToolbarItem } from "../toolbar/items.ts";
import { CodeView } from "./code-view.tsx";

export const CodePreview = (props: PreviewProps) => <TextPreview {...props} language={props.source.name} />;
export const PlainPreview = (props: PreviewProps) => <TextPreview {...props} language="" />;

/** `language` is a file name whose extension determines the language. */
function TextPreview({ source, language }: PreviewProps & { readonly language: string }) {
  const host = usePreviewHost();
  const text = usePreviewText(source);
  if (text.status === "error" && text.code === "NOT_TEXT") return <NoPreview source={source} />;
  return (
    <PreviewFrame items={text.status === "ok" ? [buildCopyToolbarItem(host, text.value, t.code())] : []}>
      <WhenLoaded loaded={text}>{(value) => <CodeView name={language} label={source.name} text={value} />}</WhenLoaded>
    </PreviewFrame>
  );
}
