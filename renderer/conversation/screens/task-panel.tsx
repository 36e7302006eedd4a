/** Shows the plan of the thread's latest turn in the narrow pane beside the conversation. */
import { useEffect, useRef } from "react";
import { create } from "zustand";
import type { ChatMessage, TaskStatus } from "../../../shared/conversation/index.ts";
import { defineMessages, EmptyState, IconButton, SidePane } from "../../ui-kit/index.ts";
import { type ThreadState, useThreadState } from "../chat/index.ts";
import { returnFocusToDocument } from "../desktop/index.ts";
import { revealTask, runStatusOf, StatusIcon, taskIcon } from "../messages/index.ts";
import { changePanel, getPanel } from "../panel/index.ts";
import styles from "./task-panel.module.css";

const t = defineMessages({
  tasks: ["任务列表", "Tasks"],
  progress: ["已完成 {done}/{total}", "{done} of {total} done"],
  none: ["暂无任务", "No tasks"],
  noneHint: ["复杂任务的进展会显示在这里", "The progress of larger tasks shows here"],
});

interface OfThread {
  readonly threadId: string;
}

const latestReply = ({ messages }: ThreadState) => messages.findLast(({ type }) => type === "assistant");
const tasksOf = (reply: ChatMessage | undefined) => reply?.extra?.taskProgress?.tasks;

const OPEN_STATUSES: readonly TaskStatus[] = ["pending", "in_progress", "unknown"];

/** The id of the running reply, if its plan has unfinished tasks. */
function workingReplyId(state: ThreadState): string | undefined {
  const reply = latestReply(state);
  const hasWork = tasksOf(reply)?.some(({ status }) => OPEN_STATUSES.includes(status));
  return reply?.isStreaming && hasWork ? reply.id : undefined;
}

/**
 * Opens the pane automatically for each new plan, unless another pane is open, and closes it when the work has ended.
 * For a plan that was running before the thread was opened, the pane stays as the person has left it.
 */
function useAutoToggleTaskPanel(threadId: string): void {
  const replyId = useThreadState(threadId, workingReplyId);
  const isLoaded = useThreadState(threadId, ({ historyStatus }) => historyStatus === "ready");
  const handled = useRef<string>(undefined);
  const entered = useRef<string>(undefined);
  useEffect(() => {
    if (!isLoaded) return;
    const { fixedRightPanel, taskPanelOrigin } = getPanel(threadId);
    if (entered.current !== threadId) handled.current = taskPanelOrigin === "user" ? replyId : undefined;
    entered.current = threadId;
    if (!replyId && fixedRightPanel === "tasks" && taskPanelOrigin === "auto") {
      changePanel(threadId, { fixedRightPanel: "none" });
    } else if (replyId && replyId !== handled.current && fixedRightPanel === "none") {
      changePanel(threadId, { fixedRightPanel: "tasks", taskPanelOrigin: "auto" });
    }
    handled.current = replyId ?? handled.current;
  }, [threadId, replyId, isLoaded]);
}

/** Whether the pane is visible. A pane that was opened automatically isn't shown if there is no room for it. */
const useIsPaneDrawn = create(() => false);

function choosePane(threadId: string, fixedRightPanel: "none" | "tasks"): void {
  changePanel(threadId, { fixedRightPanel, taskPanelOrigin: "user" });
}

export function TaskPanelButton({ threadId }: OfThread) {
  useAutoToggleTaskPanel(threadId);
  const isOpen = useIsPaneDrawn();
  function toggle() {
    choosePane(threadId, isOpen ? "none" : "tasks");
    void returnFocusToDocument();
  }
  return <IconButton icon="task" label={t.tasks()} aria-pressed={isOpen} onClick={toggle} />;
}

export function TaskPanel({ threadId }: OfThread) {
  useEffect(() => {
    useIsPaneDrawn.setState(true);
    return () => useIsPaneDrawn.setState(false);
  }, []);
  const tasks = useThreadState(threadId, (state) => tasksOf(latestReply(state))) ?? [];
  const run = useThreadState(threadId, (state) => {
    const reply = latestReply(state);
    return reply ? runStatusOf(reply) : "done";
  });
  const replyId = useThreadState(threadId, (state) => latestReply(state)?.id ?? "");
  const total = tasks.filter(({ status }) => status !== "cancelled").length;
  const done = tasks.filter(({ status }) => status === "completed").length;
  return (
    <SidePane
      title={t.tasks()}
      className={styles.pane}
      actions={total > 0 && <span className={styles.progress}>{t.progress({ done, total })}</span>}
      onClose={() => choosePane(threadId, "none")}
    >
      {tasks.length === 0 ? (
        <EmptyState image="/images/task-list/empty-state.svg" title={t.none()} description={t.noneHint()} />
      ) : (
        <ol className={styles.tasks}>
          {tasks.map(({ id, subject, activeForm, status }) => (
            <li key={id} data-status={status}>
              <StatusIcon status={taskIcon(status, run)} />
              <button type="button" data-link="quiet" onClick={() => revealTask(replyId, id)}>
                {(status === "in_progress" && run === "streaming" && activeForm) || subject}
              </button>
            </li>
          ))}
        </ol>
      )}
    </SidePane>
  );
}
