/** The actions on scheduled tasks. Each reports its own failure, and returns whether it has worked. */
import { ended } from "../../../shared/index.ts";
import { toast } from "../../ui-kit/index.ts";
import { callBackend } from "../backend-access/index.ts";
import { navigateTo, PATHS } from "../base/index.ts";
import { NEW_THREAD, setPendingChatInsert } from "../chat/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { refreshSchedules } from "./schedule-list.ts";
import { type ScheduleTask, settingsOf, type TaskDraft } from "./task-view.ts";
import { t } from "./texts.ts";

async function act(request: Promise<unknown>, fallbackTitle: string): Promise<boolean> {
  try {
    await request;
  } catch (error) {
    reportErrorToast(error, { fallbackTitle });
    return false;
  }
  // The socket reports the change as well. The list is read here so that the button stays busy until the result is
  // visible.
  await ended(refreshSchedules());
  return true;
}

/** Saves a task. Without `task`, a new one is created. */
export async function saveTask(draft: TaskDraft, task: ScheduleTask | undefined): Promise<boolean> {
  const body = settingsOf(draft);
  const request = task
    ? callBackend("changeSchedule", { params: { id: task.taskId }, body })
    : callBackend("createSchedule", { body });
  const isSaved = await act(request, task ? t.changeFailed() : t.createFailed());
  if (isSaved) toast((task ? t.saved : t.created)({ name: draft.taskName.trim() }), { tone: "success" });
  return isSaved;
}

export function toggleTask({ taskId: id, enabled }: ScheduleTask): Promise<boolean> {
  return act(callBackend("changeSchedule", { params: { id }, body: { enabled: !enabled } }), t.changeFailed());
}

export async function runTask({ taskId: id, taskName: name }: ScheduleTask): Promise<boolean> {
  const hasBegun = await act(callBackend("runSchedule", { params: { id } }), t.runFailed());
  if (hasBegun) toast(t.started({ name }), { tone: "success" });
  return hasBegun;
}

export async function deleteTask({ taskId: id, taskName: name }: ScheduleTask): Promise<boolean> {
  const isDeleted = await act(callBackend("deleteSchedule", { params: { id } }), t.deleteFailed());
  if (isDeleted) toast(t.deleted({ name }), { tone: "success" });
  return isDeleted;
}

/**
 * Opens a new thread in which an agent can change the task, since agents can set times that the form can't show. The
 * person completes the request before it is sent.
 */
export function editInConversation({ taskName: name }: ScheduleTask): void {
  const text = t.editRequest({ name, blank: `{{hint:${t.editBlank()}}}` });
  setPendingChatInsert({ threadId: NEW_THREAD, text, replaceAll: true, isTemplate: true });
  navigateTo(PATHS.home);
}
