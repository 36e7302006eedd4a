import type { ReportExportProps } from "../../previews/index.ts";
import { exportMessages } from "../../rich-content/index.ts";
import { Button } from "../../ui-kit/index.ts";
import { ExportMenu, readAiMark, withAiMark } from "../exports/index.ts";
import { t } from "./texts.ts";

/** Saves a report in a format for office programs. */
export function ReportExport({ name, text, sourceTitles, host }: ReportExportProps) {
  const { fileUrl, basePath, webFiles } = host;
  const title = name.replace(/\.[^.]+$/, "");
  return (
    <ExportMenu
      formats={["docx", "pdf"]}
      build={async (format) => {
        const messages = [{ content: withAiMark(text, await readAiMark()) }];
        const exported = { messages, title, sourceTitles, fileUrl, basePath, webFiles };
        return { name: title, content: await exportMessages(format, exported) };
      }}
      trigger={(running) => (
        <Button variant="ghost" icon="export" data-density="compact" loading={running !== undefined}>
          {running ?? t.exportReport()}
        </Button>
      )}
    />
  );
}
