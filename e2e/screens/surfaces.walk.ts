import type { PptxCloseDialogState } from "../../shared/surfaces/index.ts";
import { startLauncher } from "../driver/index.ts";
import { ShellPage } from "../surfaces/shell-page.ts";
import type { Walk } from "./camera.ts";
import { sampleDeck } from "./sample-deck.ts";

const failure = {
  decision: "save",
  stage: "persist",
  outcome: "not-applied",
  code: "NO_SPACE",
  retryable: true,
  canReturnToEditor: true,
} as const;

const QUESTIONS: [name: string, PptxCloseDialogState, text: string, theme?: string][] = [
  ["unsaved", { kind: "decision-required" }, "关闭前是否保存"],
  ["saving", { kind: "processing", decision: "save", phase: "persist" }, "保存中"],
  ["blocked", { kind: "blocked", reason: "renderer-busy", cancellable: true }, "暂时无法关闭"],
  ["failed", { kind: "close-failed", failure }, "磁盘空间不足"],
  ["unsaved-dark", { kind: "decision-required" }, "关闭前是否保存", "dark"],
];

/** The questions when a document is closed, above an editor in the main window. */
export const walk: Walk = async (home, camera) => {
  const launcher = await startLauncher(home, { args: [home.write("季度汇报.pptx", sampleDeck())] });
  const shell = new ShellPage(launcher);
  await shell.surface("季度汇报.pptx", "active-visible");
  for (const [name, state, text, theme = "business"] of QUESTIONS) {
    await launcher.page.evaluate(`Object.assign(document.documentElement.dataset, { uiTheme: "${theme}" }).uiTheme`);
    const { page } = await shell.question(state, theme);
    await page.getByText(text).waitFor();
    await camera.take({ window: launcher.window, page }, name);
  }
};
