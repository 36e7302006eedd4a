import { Icon, Tag } from "../../../ui-kit/index.ts";
import { t } from "../texts.ts";
import styles from "./activity.module.css";
import { Fold } from "./fold.tsx";
import { StatusIcon } from "./status-icon.tsx";
import {
  formatToolInput,
  isNotAllowed,
  type RunStatus,
  subjectOf,
  type ToolsEntry,
  toolRowStatus,
} from "./tool-calls.ts";
import { describeTool } from "./tool-names.ts";

export function ToolRow({ entry, run }: { readonly entry: ToolsEntry; readonly run: RunStatus }) {
  const status = toolRowStatus(run, entry);
  const { name, icon } = describeTool(entry.name, entry.call?.title);
  const subject = subjectOf(entry.call);
  const input = formatToolInput(entry.call?.detail);
  const output = entry.result?.detail?.trim();
  const heading = (
    <>
      {status === "running" ? <StatusIcon status="running" /> : <Icon name={icon} />}
      <span className={styles.label} title={subject}>
        {name}
        {subject && <span className={styles.subject}>{subject}</span>}
      </span>
      {status === "failed" && (
        <Tag size="sm" color={entry.isMended ? "default" : "red"}>
          {isNotAllowed(entry) ? t.callNotAllowed() : entry.isMended ? t.callSlipped() : t.callFailed()}
        </Tag>
      )}
      {status === "gaveWay" && <Tag size="sm">{t.gaveWay()}</Tag>}
      {status === "stopped" && <Tag size="sm">{t.stopped()}</Tag>}
    </>
  );
  return (
    <div data-tool-status={status}>
      <Fold foldKey={entry.key} heading={heading}>
        {(input || output) && (
          <dl className={styles.details}>
            <Detail label={t.input()} text={input} />
            <Detail label={t.output()} text={output} />
          </dl>
        )}
      </Fold>
    </div>
  );
}

/**
 * Shows a tool's input or result as plain text. It can come from files and strangers, and must neither load pictures
 * nor look like the agent's own words.
 */
function Detail({ label, text }: { readonly label: string; readonly text: string | undefined }) {
  if (!text) return null;
  return (
    <>
      <dt>{label}</dt>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls, also by keyboard */}
      <dd tabIndex={0}>{text}</dd>
    </>
  );
}
