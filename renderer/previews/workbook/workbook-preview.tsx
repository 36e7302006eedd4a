import { useState } from "react";
import { PreviewFailure, PreviewFrame, PreviewLoading } from "../frame.tsx";
import { OpenExternalButton } from "../no-preview.tsx";
import { usePreviewBytes } from "../reading.ts";
import type { PreviewProps } from "../source.ts";
import { parseWorkbook } from "./parse.ts";
import { t } from "./texts.ts";
import { WorkbookSheetsView } from "./workbook-sheets-view.tsx";

export function WorkbookPreview({ source }: PreviewProps) {
  const loaded = usePreviewBytes(source, parseWorkbook);
  const [isFinding, setFinding] = useState(false);
  const find = { id: "find", title: t.find(), icon: "search", onClick: () => setFinding(!isFinding) } as const;
  return (
    <PreviewFrame items={loaded.status === "ok" ? [find] : []}>
      {loaded.status === "loading" && <PreviewLoading text={t.parsing()} />}
      {loaded.status === "error" && (
        <PreviewFailure message={loaded.message} remedy={<OpenExternalButton source={source} />} />
      )}
      {loaded.status === "ok" && (
        <WorkbookSheetsView preview={loaded.value} title={source.name} isFinding={isFinding} onFind={setFinding} />
      )}
    </PreviewFrame>
  );
}
