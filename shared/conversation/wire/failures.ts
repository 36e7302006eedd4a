import { z } from "zod";
import { MCP_CONNECTOR_ERROR_MESSAGES } from "../connectors/error-texts.ts";
import { SameNameSkillSchema } from "./skills.ts";

/** The reasons for which routes refuse requests, each with its HTTP status and a sentence for people. */
export const API_FAILURES = {
  INVALID_REQUEST: [400, "请求内容无效，请检查后重试。"],
  SCHEDULE_ENDED: [400, "这个时间不会再到来，请重新选择执行时间。"],
  AGENT_NOT_FOUND: [400, "找不到这个助手。"],
  AGENT_NAME_TAKEN: [400, "已有专家使用这个名称，请换一个。"],
  AGENT_BUILT_IN: [400, "内置助手不能删除，只能修改名称、描述和头像。"],
  MODEL_EXISTS: [400, "这个 API Key 下已有同名模型。"],
  MODEL_IN_USE: [409, "模型正在被助手使用。"],
  MODEL_KEY_REQUIRED: [400, "请重新输入 API Key。"],
  PROXY_PASSWORD_REQUIRED: [400, "代理服务器已变更，请重新输入密码"],
  CONNECTOR_INVALID: [400, "连接器配置无效"],
  EMPTY_FILE: [400, "文件为空"],
  NOT_A_PRESENTATION: [400, "仅支持 .pptx 文件"],
  NOT_A_WORKBOOK: [400, "仅支持 .xlsx、.xlsm、.xls 和 .csv 工作簿。"],
  NOT_COPYABLE: [400, "不支持的源产物类型"],
  SAVE_RECEIPT_INVALID: [400, "保存凭据无效，请重新保存。"],
  UNAUTHENTICATED: [401, "登录已失效，请重新登录。"],
  WORKSPACE_TOO_WIDE: [
    400,
    "助手可以读写工作文件夹中的所有文件，请选择一个只放相关资料的文件夹，而不是主目录、整个磁盘或程序的数据目录。",
  ],
  FORBIDDEN: [403, "不允许此请求。"],
  FOLDER_UNREADABLE: [403, "没有查看这个文件夹的权限。"],
  OUTSIDE_PROJECT: [403, "这个文件不在会话的工作文件夹中。"],
  NOT_OPENABLE: [403, "为了安全，不能直接打开程序、脚本或未知类型的文件。"],
  SKILL_FILES_INVALID: [400, "这些文件不能组成一个技能。请选择包含 SKILL.md 的文件夹，并检查文件的名称、数量和大小。"],
  SKILL_BUILT_IN: [400, "内置技能不能删除，可以将它停用。"],
  SKILL_NOT_FOUND: [404, "技能不存在或已被删除。"],
  SKILL_EXISTS: [409, "已安装同名技能。"],
  NOT_FOUND: [404, "找不到请求的内容。"],
  THREAD_NOT_FOUND: [404, "会话不存在或已被删除。"],
  MODEL_NOT_FOUND: [404, "模型不存在或已被删除。"],
  CONNECTOR_NOT_FOUND: [404, MCP_CONNECTOR_ERROR_MESSAGES.connectorNotFound],
  WORKSPACE_MISSING: [404, "找不到这个文件夹，它可能已被移动或删除。"],
  FILE_NOT_FOUND: [404, "文件不存在或已被移动。"],
  SITE_NOT_FOUND: [404, "网页不存在或已被删除。"],
  SCHEDULE_NOT_FOUND: [404, "定时任务不存在或已被删除。"],
  ALREADY_RESOLVED: [404, "这个请求已经处理过了。"],
  SCHEDULE_RUNNING: [409, "这个任务正在执行，请等它结束。"],
  TURN_ENDED: [409, "任务已结束，请使用普通发送。"],
  TURN_RUNNING: [409, "请等当前回复结束，或先停止它。"],
  CONNECTOR_NAME_TAKEN: [409, MCP_CONNECTOR_ERROR_MESSAGES.connectorNameConflict],
  CONNECTOR_NOT_READY: [409, MCP_CONNECTOR_ERROR_MESSAGES.connectorNotConnected],
  EXCEL_ADDIN_NOT_INSTALLED: [409, "Excel 插件未能安装。"],
  COPY_MISSING: [409, "编辑副本已被移动或删除。"],
  SOURCE_CHANGED: [409, "原文件已被修改，无法恢复副本。"],
  SAVE_RECEIPT_STALE: [409, "文件在这次保存之后又有改动，请重新保存。"],
  NO_MODEL: [409, "还没有可用的模型，请先添加一个模型。"],
  NOT_IN_TRASH: [409, "只能彻底删除回收站中的会话。"],
  ALREADY_STARTED: [409, "这条消息已开始处理。"],
  TOO_LARGE: [413, "请求内容过大。"],
  UPLOAD_TOO_LARGE: [413, "文件不能超过 100 MB"],
  FILE_TOO_LARGE: [413, "文件过大，无法预览。"],
  NOT_TEXT: [415, "这不是文本文件。"],
  QUEUE_FULL: [429, "排队的消息太多，请稍后再发送。"],
  INTERNAL: [500, "本地服务出错，请重试。"],
  DISK_FULL: [507, "无法写入磁盘，可能是空间不足。请清理磁盘后重试。"],
  OPEN_FAILED: [500, "系统未能打开这个文件。"],
  SKILL_SCAN_FAILED: [502, "检测服务返回异常，未能完成安全检测。"],
  CONNECTOR_CALL_FAILED: [502, "工具调用失败"],
  NOT_AVAILABLE: [501, "此功能需要云服务，当前版本不提供。"],
  NO_SLIDES_EDITOR: [503, "演示文稿编辑器仅在桌面应用中可用。"],
  NO_WORKBOOK_EDITOR: [503, "工作簿编辑器仅在桌面应用中可用。"],
} as const;
export type ApiFailureCode = keyof typeof API_FAILURES;

const ModelConflictSchema = z.object({ model: z.string(), agentName: z.string() });
export type ModelConflict = z.infer<typeof ModelConflictSchema>;

/** The body of every refusal. */
export const ApiFailureSchema = z.object({
  code: z.string(),
  error: z.string(),
  /** With MODEL_IN_USE: the models that would be replaced, each with an agent that answers with it. */
  conflicts: z.array(ModelConflictSchema).optional(),
  /** With SKILL_EXISTS: the skill that already has the name. */
  sameName: SameNameSkillSchema.optional(),
});
export type ApiFailure = z.infer<typeof ApiFailureSchema>;
