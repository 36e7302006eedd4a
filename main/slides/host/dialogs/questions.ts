/**
 * The host's messages and questions to the person. The first answer is the default, and closing the box gives the last.
 */
import { basename } from "node:path";
import type { DesktopWindow, MessageBoxOptions } from "@quorvel/desktop";
import type { BlockingOperation } from "../../../../pptx-runtime/workspace/index.ts";
import { CodedError, errorCode } from "../../../../shared/index.ts";
import type { LifecycleAction } from "../lifecycle/records.ts";
import type { SlidesHost } from "../state/host.ts";

type Choice<Answer> = readonly [label: string, answer: Answer];

export interface Question<Answer> extends Pick<MessageBoxOptions, "type" | "title" | "message" | "detail"> {
  readonly choices: readonly Choice<Answer>[];
  readonly dismissal: Choice<Answer>;
  /** Whether the last answer is the default, because the first one could do harm. */
  readonly defaultsToDismissal?: boolean;
  /** If this resolves, the question is unnecessary: the box closes by itself, and the result is the first answer. */
  readonly until?: Promise<unknown>;
}

export async function ask<Answer>(
  host: Pick<SlidesHost, "dialogs">,
  question: Question<Answer>,
  owner?: DesktopWindow,
) {
  const { choices, dismissal, defaultsToDismissal, until, ...texts } = question;
  const buttons = [...choices, dismissal].map(([label]) => label);
  const cancelButton = choices.length;
  const defaultButton = defaultsToDismissal ? cancelButton : 0;
  const box = new AbortController();
  const { signal } = box;
  const answer = host.dialogs.showMessageBox({ ...texts, buttons, defaultButton, cancelButton, signal }, owner);
  const button = await Promise.race([answer.then((given) => given.button), ...(until ? [until.then(() => 0)] : [])]);
  box.abort();
  return (choices[button] ?? dismissal)[1];
}

const OPEN_FAILURES: Readonly<Record<string, string>> = {
  SOURCE_ENCRYPTED: "受密码保护，无法打开。请先在 PowerPoint 等程序中取消密码，然后重试。",
  SOURCE_LEGACY_FORMAT: "是旧格式的演示文稿，无法打开。请先在 PowerPoint 等程序中另存为 .pptx。",
  SOURCE_TOO_LARGE: "超过 2 GB，无法打开。",
};

export function cannotOpen(path: string | undefined, cause?: unknown): CodedError {
  const file = path === undefined ? "文件" : `“${basename(path)}”`;
  const reason = OPEN_FAILURES[errorCode(cause) ?? ""] ?? "可能已损坏或受密码保护，也可能正被其他程序使用。";
  return new CodedError("PPTX_OPEN_FAILED", file + reason, { cause });
}

type Decision = "save" | "discard" | "cancel";

export const UNSAVED_AT_CLOSE: Question<Decision> = {
  type: "warning",
  message: "此演示文稿有未保存的更改。",
  detail: "关闭前是否保存？",
  choices: [
    ["保存", "save"],
    ["不保存", "discard"],
  ],
  dismissal: ["取消", "cancel"],
};

const MAX_NAMES = 6;

/** The question about all documents with unsaved changes, which it lists by name. */
export function unsavedAtQuit(
  decks: readonly string[],
  allowDiscard: boolean,
  workbooks: readonly string[] = [],
): Question<Decision> {
  const counts = [
    decks.length > 0 && `${decks.length} 个演示文稿`,
    workbooks.length > 0 && `${workbooks.length} 个工作簿`,
  ].filter(Boolean);
  const names = [...decks, ...workbooks];
  const listed = [...names.slice(0, MAX_NAMES), ...(names.length > MAX_NAMES ? ["…"] : [])].join("\n");
  return {
    type: "question",
    title: "退出 Lumaro",
    message: `有 ${counts.join("和 ")}尚未保存。`,
    detail: `${listed}\n\n${
      allowDiscard
        ? "退出前保存所有更改、放弃所有更改，或取消退出。"
        : "安装旧版本前必须显式保存所有更改；不能放弃 Recovery 中的内容。"
    }`,
    choices: [["全部保存", "save"], ...(allowDiscard ? [["全部放弃", "discard"] as const] : [])],
    dismissal: ["取消", "cancel"],
  };
}

const BUSY_WAIT_MS = 5000;
const BUSY_TEXTS = {
  close: { message: "请等待当前操作结束。", abort: "取消操作", leave: "返回" },
  quit: { message: "退出正在等待演示文稿操作结束。", abort: "取消可中止操作", leave: "取消退出" },
};

/** Asks whether to wait for these operations. The question closes by itself when they have ended. */
export function busyQuestion(
  at: keyof typeof BUSY_TEXTS,
  operations: readonly BlockingOperation[],
): Question<LifecycleAction | "cancel"> {
  const { message, abort, leave } = BUSY_TEXTS[at];
  const operationIds = [...new Set(operations.filter((one) => one.cancellable).map((one) => one.operationId))];
  const choices: Choice<LifecycleAction>[] = [["等待", { kind: "wait", timeoutMs: BUSY_WAIT_MS }]];
  if (operationIds.length > 0) choices.push([abort, { kind: "cancel-operations", operationIds }]);
  const detail = operationIds.length > 0 ? `“${abort}”会停止正在进行的操作。助手这次未完成的修改会撤销。` : undefined;
  const until = Promise.all(operations.map(({ done }) => done));
  return { type: "warning", title: "演示文稿仍在处理", message, detail, choices, dismissal: [leave, "cancel"], until };
}

export const RENDERER_STOPPED: Question<"reopen" | "save-copy" | "close"> = {
  type: "error",
  title: "演示文稿渲染器已停止",
  message: "文档、撤销历史和恢复数据仍安全保留。",
  detail: "可以手工重新打开窗口、保存恢复副本，或关闭文档。",
  choices: [
    ["重新打开", "reopen"],
    ["保存恢复副本", "save-copy"],
  ],
  dismissal: ["关闭", "close"],
};
