import { withoutTeamMessage } from "../../../shared/conversation/index.ts";
import { confirm, toast } from "../../ui-kit/index.ts";
import { callBackend } from "../backend-access/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { forgetMessages } from "./history.ts";
import { t } from "./texts.ts";
import { isRunning, UNREAD_THREAD } from "./thread-state.ts";
import { changeThreadState, getThreadState } from "./thread-store.ts";

/**
 * Deletes a question together with its reply, to one of which the message belongs. Asks for confirmation, since they
 * can't be restored.
 */
export async function deleteExchange(id: string, messageId: string): Promise<void> {
  if (isRunning(getThreadState(id) ?? UNREAD_THREAD)) return void toast(t.deleteLater(), { tone: "warning" });
  if (!(await confirm({ title: t.deleteTitle(), message: t.deleteText(), confirmLabel: t.delete(), danger: true })))
    return;
  try {
    forgetMessages(id, (await callBackend("deleteExchange", { params: { id, messageId } })).messageIds);
  } catch (error) {
    reportErrorToast(error, { fallbackTitle: t.deleteFailed() });
  }
}

/** Deletes a message from a member of a team. The rest of the team's reply, whose id is `carrierId`, stays. */
export async function deleteTeamMessage(threadId: string, carrierId: string, messageId: string): Promise<void> {
  const [title, message] = [t.deleteTeamTitle(), t.deleteTeamText()];
  if (!(await confirm({ title, message, confirmLabel: t.delete(), danger: true }))) return;
  const target = { kind: "team-display-message", messageId } as const;
  try {
    await callBackend("deleteTeamMessage", { params: { id: carrierId }, body: { mode: "soft", target } });
    changeThreadState(threadId, (state) => ({
      ...state,
      messages: state.messages.map((one) => (one.id === carrierId ? withoutTeamMessage(one, messageId) : one)),
    }));
  } catch (error) {
    reportErrorToast(error, { fallbackTitle: t.deleteFailed() });
  }
}
