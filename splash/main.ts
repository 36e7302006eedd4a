/** The page that the main window shows until the conversation page has loaded, or the start has failed. */
import type { DesktopGlobals } from "../shared/desktop/index.ts";
import { readFailureReport } from "./failure-report.ts";
import { applyStartupSnapshot, FIRST_VIEW, type Heard } from "./view.ts";

const SLOW_START_HINT_DELAY_MS = 15_000;
const SLOW_START_HINT = "首次启动或更新后可能较慢，正在加载核心组件，请稍候...";

const desktop = (globalThis as DesktopGlobals).quorvelDesktop;
let view = FIRST_VIEW;

function element(id: string): HTMLElement {
  const found = document.getElementById(id);
  if (!found) throw new Error(`The splash page has no #${id}`);
  return found;
}

function hear(snapshot: Heard): void {
  view = applyStartupSnapshot(view, snapshot);
  for (const id of ["loading", "failure", "guidance"]) element(id).hidden = id !== view.shows;
  if (!view.message) return;
  if (view.shows === "loading") element("status").textContent = view.message;
  else if (view.shows === "failure") showFailure(view.message);
}

function showFailure(message: string): void {
  const { summary, facts, details } = readFailureReport(message, element("failure-heading").textContent ?? "");
  const create = (tag: string, textContent: string) => Object.assign(document.createElement(tag), { textContent });
  element("failure-summary").textContent = summary;
  element("failure-facts").replaceChildren(
    ...facts.flatMap(([label, text]) => [create("dt", label), create("dd", text)]),
  );
  element("failure-details").textContent = details;
  element("failure-more").hidden = !details;
}

async function retry(): Promise<void> {
  const show = (isBusy: boolean, error: string) => {
    element("retry").toggleAttribute("disabled", isBusy);
    element("retry").textContent = isBusy ? "重新登录中..." : "重新登录";
    element("retry-error").textContent = error;
  };
  show(true, "");
  const answer = await desktop?.invoke({ channel: "window.restart" }).catch(() => undefined);
  if (!answer?.ok) show(false, "请关闭 Lumaro 后重新打开，重试登录。");
}

/** Saves the logs in a file for the support. Most messages about failures recommend this. */
async function exportDiagnostics(): Promise<void> {
  element("export").toggleAttribute("disabled", true);
  const answer = await desktop?.invoke({ channel: "recovery.exportDiagnostics" }).catch(() => undefined);
  element("export").toggleAttribute("disabled", answer?.ok === true);
  element("export-outcome").textContent = answer?.ok
    ? `诊断文件已保存：${answer.data.path}`
    : answer?.message || "操作请求失败，请重试。";
}

const downloadPage = new URLSearchParams(location.search).get("pellix");
element("download").textContent = downloadPage;
element("download").hidden = !downloadPage;
element("download").onclick = () => desktop?.invoke({ channel: "pellix.openWebsite" }).catch(() => {});
element("retry").onclick = retry;
element("export").onclick = exportDiagnostics;

setTimeout(() => {
  if (!view.message) element("status").textContent = SLOW_START_HINT;
}, SLOW_START_HINT_DELAY_MS);

desktop?.subscribe("startup-state", hear);
desktop?.subscribe("startup-failure", ({ code, message }) => {
  if (code === "LOCAL_SERVICES_PROBING" || view.shows !== "loading") return;
  hear({ ...view, sequence: view.sequence + 1, phase: "FAILED", terminal: true, errorCode: code, message });
});
const answer = await desktop?.invoke({ channel: "app.getStartupState" }).catch(() => undefined);
if (answer?.ok && answer.data) hear(answer.data);
