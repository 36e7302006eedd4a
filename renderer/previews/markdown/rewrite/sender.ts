import { useRef } from "react";
import { type MappedSelection, type RewriteAction, rewriteRequestText } from "../../../../shared/reports/index.ts";
import { usePreviewHost } from "../../host.ts";
import { t } from "../texts.ts";

/** Of the passage, in the message that the person sees. */
const QUOTED_MAX_LENGTH = 120;

function quoted(text: string): string {
  const characters = [...text.replace(/\s+/g, " ").trim()];
  return characters.slice(0, QUOTED_MAX_LENGTH).join("") + (characters.length > QUOTED_MAX_LENGTH ? "…" : "");
}

/** Gives whether the request was taken. One that comes while another is on its way is not. */
export function useReportRewriteSender(reportPath: string, source: string) {
  const { sendMessage } = usePreviewHost();
  const isSending = useRef(false);
  return async (action: RewriteAction, selection: MappedSelection): Promise<boolean> => {
    if (isSending.current) return false;
    isSending.current = true;
    try {
      const content = t[`${action}This`]({ text: quoted(selection.selectedText) });
      return await sendMessage({ content, agentContent: rewriteRequestText(reportPath, source, action, selection) });
    } finally {
      isSending.current = false;
    }
  };
}
