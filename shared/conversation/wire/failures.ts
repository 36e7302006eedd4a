import { z } from "zod";

/** Why a route refuses, with the HTTP status and the sentence for people. */
export const API_FAILURES = {
  INVALID_REQUEST: [400, "请求内容无效，请检查后重试。"],
  AGENT_NOT_FOUND: [400, "找不到这个智能体。"],
  MODEL_EXISTS: [400, "这个 API Key 下已有同名模型。"],
  MODEL_KEY_REQUIRED: [400, "请重新输入 API Key。"],
  UNAUTHENTICATED: [401, "登录已失效，请重新登录。"],
  FORBIDDEN: [403, "不允许此请求。"],
  NOT_FOUND: [404, "找不到请求的内容。"],
  THREAD_NOT_FOUND: [404, "会话不存在或已被删除。"],
  MODEL_NOT_FOUND: [404, "模型不存在或已被删除。"],
  NO_MODEL: [409, "还没有可用的模型，请先添加一个模型。"],
  NOT_IN_TRASH: [409, "只能彻底删除回收站中的会话。"],
  ALREADY_STARTED: [409, "这条消息已开始处理。"],
  TOO_LARGE: [413, "请求内容过大。"],
  QUEUE_FULL: [429, "排队的消息太多，请稍后再发送。"],
  INTERNAL: [500, "本地服务出错，请重试。"],
  NOT_AVAILABLE: [501, "此功能需要云服务，当前版本不提供。"],
} as const;
export type ApiFailureCode = keyof typeof API_FAILURES;

/** The body of every refusal. */
export const ApiFailureSchema = z.object({ code: z.string(), error: z.string() });
export type ApiFailure = z.infer<typeof ApiFailureSchema>;
