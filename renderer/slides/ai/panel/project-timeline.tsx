/** What was last said about the presentations of a project, newest first. */
import type { TimelineEntry } from "../../../../pptx-runtime/contract/index.ts";
import { currentLanguage, Dialog, defineMessages, EmptyState, showDialog } from "../../../ui-kit/index.ts";
import { projects } from "../../editor/index.ts";
import styles from "./panel.module.css";

const t = defineMessages({
  title: ["项目“{name}”的最近对话", "Recent messages in “{name}”"],
  none: ["这个项目还没有对话", "Nothing has been said in this project"],
  noneNote: [
    "在其中的文稿里向 AI 助手提出的要求会列在这里。",
    "Requests to its presentations' AI assistant are listed here.",
  ],
  user: ["我：{text}", "Me: {text}"],
  assistant: ["AI 助手：{text}", "AI Assistant: {text}"],
});

const LISTED = 100;

export async function showTimeline(projectId: string, name: string): Promise<void> {
  const entries = await projects.getTimeline({ projectId, limit: LISTED });
  await showDialog((close) => (
    <Dialog title={t.title({ name })} closesOnBackdrop onClose={() => close()}>
      {entries.length === 0 ? (
        <EmptyState icon="folder" title={t.none()} description={t.noneNote()} />
      ) : (
        <ol className={styles.timeline}>{entries.map(drawEntry)}</ol>
      )}
    </Dialog>
  ));
}

function drawEntry({ conversationId, seq, fileName, ts, role, preview: text }: TimelineEntry) {
  return (
    <li key={`${conversationId}/${seq}`}>
      <div className={styles.row}>
        <strong className={styles.clipped}>{fileName}</strong>
        <time dateTime={ts} className={styles.note}>
          {new Date(ts).toLocaleString(currentLanguage(), { dateStyle: "medium", timeStyle: "short" })}
        </time>
      </div>
      <p>{t[role]({ text })}</p>
    </li>
  );
}
