import type { McpConnector } from "../../../../shared/conversation/index.ts";
import { navigateTo, PATHS } from "../../base/index.ts";
import { NEW_THREAD, setPendingChatInsert } from "../../chat/index.ts";

/** Puts a question about the connector's failure into the home screen's composer, for the person to send. */
export function askAiToDiagnoseConnector({ name, statusMessage }: McpConnector): void {
  const text = `连接器「${name}」批量导入后连接失败，请协助诊断并给出修复建议。
- 失败信息：${statusMessage ?? "未知错误"}

请分析可能的失败原因，并给出具体的排查与修复步骤。`;
  setPendingChatInsert({ threadId: NEW_THREAD, text, replaceAll: true });
  navigateTo(PATHS.home);
}
