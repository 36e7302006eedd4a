import { classNames, Icon } from "../../../ui-kit/index.ts";
import { TextBlock } from "../text-block.tsx";
import { t } from "../texts.ts";
import styles from "./activity.module.css";
import { Fold } from "./fold.tsx";
import type { ActivityEntry, ActivityGroup, TimelineEntry } from "./timeline.ts";
import { type RunStatus, subjectOf, type ToolsEntry } from "./tool-calls.ts";
import { describeTool } from "./tool-names.ts";
import { ToolRow } from "./tool-row.tsx";

/** What every part of a reply's timeline needs to know about the whole reply. */
export interface Turn {
  readonly messageId: string;
  readonly run: RunStatus;
  /** The time of the entry that is in progress, if there is one. */
  readonly liveAt: number | undefined;
}

/** Smaller groups get no heading of their own. */
const MIN_GROUP = 3;

interface TimelineProps {
  readonly entries: readonly TimelineEntry[];
  readonly turn: Turn;
  /** Shows groups without headings, because the whole timeline has one already. */
  readonly flat?: boolean;
}

export function TimelineView({ entries, turn, flat = entries.length === 1 }: TimelineProps) {
  return entries.map((entry) => {
    if (entry.kind === "streamText") {
      return (
        <div key={entry.key} className={styles.remark}>
          <TextBlock messageId={turn.messageId} content={entry.content} isStreaming={false} />
        </div>
      );
    }
    const steps = entry.entries.map((step) => <Step key={step.key} entry={step} turn={turn} />);
    if (flat || steps.length < MIN_GROUP) return <div key={entry.key}>{steps}</div>;
    return (
      <Fold
        key={entry.key}
        foldKey={`${turn.messageId}:${entry.key}`}
        defaultExpanded={turn.run === "streaming"}
        heading={<GroupHeading group={entry} turn={turn} />}
      >
        {steps}
      </Fold>
    );
  });
}

function GroupHeading({ group: { entries }, turn }: { readonly group: ActivityGroup; readonly turn: Turn }) {
  const live = entries.find(({ ts }) => ts === turn.liveAt);
  const count = entries.filter(({ kind }) => kind === "tools").length;
  return (
    <>
      <Icon name="list" />
      <span className={classNames(styles.label, live && styles.live)}>
        {live?.kind === "tools" ? toolLabel(live) : t.toolsCalled({ count })}
      </span>
    </>
  );
}

function toolLabel(entry: ToolsEntry): string {
  return [describeTool(entry.name, entry.call?.title).name, subjectOf(entry.call)].filter(Boolean).join(" ");
}

function Step({ entry, turn }: { readonly entry: ActivityEntry; readonly turn: Turn }) {
  if (entry.kind === "tools") return <ToolRow entry={entry} run={turn.run} />;
  const isLive = entry.ts === turn.liveAt;
  const heading = (
    <>
      <Icon name="idea" />
      <span className={classNames(styles.label, isLive && styles.live)}>{isLive ? t.thinking() : t.thought()}</span>
    </>
  );
  return (
    <Fold foldKey={`${turn.messageId}:${entry.key}`} defaultExpanded={isLive} heading={heading}>
      <p className={styles.thought}>{entry.content}</p>
    </Fold>
  );
}
