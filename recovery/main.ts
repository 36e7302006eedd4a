/** The page that is shown when the conversation page can't be brought back. All it needs to draw is in its address. */
import type { DesktopGlobals, RecoveryAction } from "../shared/desktop/index.ts";
import { explain, USED_LABELS } from "./texts.ts";

const ACTIONS: readonly RecoveryAction[] = ["retryRenderer", "requestBackendRecovery", "exportDiagnostics"];

function element(id: string): HTMLElement {
  const found = document.getElementById(id);
  if (!found) throw new Error(`The page has no #${id}`);
  return found;
}

function show(text: string, tone: "plain" | "error" = "plain"): void {
  Object.assign(element("feedback"), { textContent: text, className: tone });
}

function markUsed(action: RecoveryAction): void {
  Object.assign(element(action), { textContent: USED_LABELS[action], disabled: true });
}

async function carryOut(action: RecoveryAction): Promise<void> {
  const desktop = (globalThis as DesktopGlobals).quorvelDesktop;
  element(action).toggleAttribute("disabled", true);
  if (!desktop) return show("桌面桥接不可用，无法执行操作。", "error");
  show("正在执行…");
  const result = await desktop.invoke({ channel: `recovery.${action}` }).catch(() => undefined);
  if (result?.ok) {
    markUsed(action);
    if ("path" in result.data) show(`诊断文件已保存：${result.data.path}`);
    else if ("reloaded" in result.data) show("正在重新加载页面…");
  } else if (result?.code === "ALREADY_USED") {
    markUsed(action);
    show("该操作已执行过。");
  } else {
    element(action).toggleAttribute("disabled", false);
    show(result ? result.message || `操作失败（${result.code}）` : "操作请求失败，请重试。", "error");
  }
}

const query = new URLSearchParams(location.search);
const used = query.get("used")?.split(",") ?? [];
const { summary, suggestion } = explain(
  query.get("reason") || "unknown",
  Number.parseInt(query.get("attempt") ?? "", 10),
);
element("summary").textContent = summary;
element("suggestion").textContent = suggestion;
for (const action of ACTIONS) {
  if (used.includes(action)) markUsed(action);
  element(action).addEventListener("click", () => void carryOut(action));
}
