/** What the splash page shows, as a function of what it has heard. */
import type { StartupStateSnapshot } from "../shared/desktop/index.ts";

export type Heard = Pick<
  StartupStateSnapshot,
  "launchId" | "sequence" | "phase" | "terminal" | "message" | "errorCode"
>;

interface SplashView {
  readonly launchId: string;
  readonly sequence: number;
  readonly shows: "loading" | "failure" | "guidance";
  /** The failure's text, or the progress of a migration. Every other step of a start passes unnamed. */
  readonly message?: string;
}

export const FIRST_VIEW: SplashView = { launchId: "", sequence: 0, shows: "loading" };

/** Returns and events may overtake each other, so what is not newer is dropped. */
export function applyStartupSnapshot(view: SplashView, snapshot: Heard): SplashView {
  const { launchId, sequence, phase, terminal, errorCode, message } = snapshot;
  if (launchId === view.launchId && sequence <= view.sequence) return view;
  if (phase === "FAILED" || (terminal && errorCode)) {
    const shows = errorCode === "ORLET_PELLIX_NOT_INSTALLED" ? "guidance" : "failure";
    return { launchId, sequence, shows, message: message || "启动失败" };
  }
  return { ...view, launchId, sequence, ...(/迁移|恢复历史会话/.test(message) && { message }) };
}
