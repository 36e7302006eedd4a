import { useCallback } from "react";
import { useFinding } from "../find-bar.tsx";
import { PreviewFailure, PreviewFrame, PreviewLoading } from "../frame.tsx";
import { usePreviewHost } from "../host.ts";
import { readPreviewBytes, useLoaded } from "../reading.ts";
import type { PreviewProps } from "../source.ts";
import { parseWorkbook } from "./parse.ts";
import { t } from "./texts.ts";
import { WorkbookDocumentView } from "./workbook-document-view.tsx";
import { WorkbookSheetsView } from "./workbook-sheets-view.tsx";

export function WorkbookPreview({ source }: PreviewProps) {
  const { name } = source;
  const host = usePreviewHost();
  const loaded = useLoaded(
    useCallback((signal) => parseWorkbook(readPreviewBytes(host, source, signal), source.name, signal), [host, source]),
  );
  const finding = useFinding();
  const onClick = finding.isOpen ? finding.close : finding.open;
  const find = { id: "find", title: t.find(), icon: "search", onClick } as const;
  return (
    <PreviewFrame items={loaded.status === "ok" ? [find] : []}>
      {loaded.status === "loading" && <PreviewLoading text={t.parsing()} />}
      {loaded.status === "error" && <PreviewFailure message={loaded.message} />}
      {loaded.status === "ok" && loaded.value.mode === "workbook" && (
        <WorkbookSheetsView preview={loaded.value} title={name} finding={finding} />
      )}
      {loaded.status === "ok" && loaded.value.mode === "html" && (
        <WorkbookDocumentView html={loaded.value.html} title={name} finding={finding} />
      )}
    </PreviewFrame>
  );
}
