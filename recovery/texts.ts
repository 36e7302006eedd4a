import type { RecoveryAction } from "../shared/desktop/index.ts";

const REASONS = new Map([
  [
    "RECOVERY_BUDGET_EXHAUSTED",
    {
      label: "页面多次自动恢复未能成功，已停止自动重试",
      suggestion: "可以先重试加载页面；若仍失败，建议重启应用服务，或导出诊断信息反馈给支持人员。",
    },
  ],
  [
    "ACTION_REQUIRED",
    { label: "页面进入需要人工处理的状态", suggestion: "建议导出诊断信息反馈给支持人员，或重启应用服务。" },
  ],
]);

export const USED_LABELS: Readonly<Record<RecoveryAction, string>> = {
  retryRenderer: "已重试加载",
  requestBackendRecovery: "已请求重启",
  exportDiagnostics: "已导出诊断",
};

export function explain(reason: string, attempt: number): { summary: string; suggestion: string } {
  const { label, suggestion } = REASONS.get(reason) ?? {
    label: `页面遇到未知问题（${reason}）`,
    suggestion: "可以先重试加载页面；若仍失败，建议重启应用服务或导出诊断信息。",
  };
  return { summary: attempt > 0 ? `${label}（已自动尝试 ${attempt} 次）` : label, suggestion };
}
