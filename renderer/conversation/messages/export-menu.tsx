import { useContext } from "react";
import { exportMessages, plainMessageText, RichContentProvider } from "../../rich-content/index.ts";
import { type Command, IconButton, Spinner } from "../../ui-kit/index.ts";
import { ExportMenu, readAiMark, withAiMark } from "../exports/index.ts";
import { startSharing } from "../picked-messages/index.ts";
import { findThread, threadTitle } from "../threads/index.ts";
import { t } from "./texts.ts";

/** The name of the exported file: the answer's first heading, or else the thread's title. */
function titleOf(threadId: string, content: string): string {
  const heading = /^#{1,6}\s+(.+)$/m.exec(plainMessageText(content))?.[1]?.replace(/[*_`#]/g, "");
  return heading?.trim() || threadTitle(findThread(threadId));
}

interface AnswerExportProps {
  readonly threadId: string;
  readonly messageId: string;
  readonly content: string;
}

/** Offers to save an answer as a file. The person can also pick more messages for the file. */
export function AnswerExport({ threadId, messageId, content }: AnswerExportProps) {
  const { fileUrl, basePath, webFiles } = useContext(RichContentProvider);
  const pickMore: Command<unknown> = {
    id: "message.export.more",
    label: t.exportMore,
    icon: "task",
    run: () => startSharing(threadId, [messageId]),
  };
  return (
    <ExportMenu
      formats={["docx", "pdf"]}
      build={async (format) => {
        const name = titleOf(threadId, content);
        const marked = withAiMark(content, await readAiMark());
        return {
          name,
          content: await exportMessages(format, {
            messages: [{ content: marked }],
            title: name,
            fileUrl,
            basePath,
            webFiles,
          }),
        };
      }}
      trigger={(running) => (
        <IconButton
          icon={running ? <Spinner decorative size={14} /> : "export"}
          size="sm"
          label={running ?? t.export()}
        />
      )}
      more={[pickMore]}
    />
  );
}
