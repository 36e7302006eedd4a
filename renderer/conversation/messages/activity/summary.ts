/** Sums up a turn in one line. */
import type { ChatMessage } from "../../../../shared/conversation/index.ts";
import { t } from "../texts.ts";
import type { RunStatus } from "./tool-calls.ts";

export function runStatusOf({ isStreaming, variant, extra }: ChatMessage): RunStatus {
  if (isStreaming) return "streaming";
  if (extra?.stream?.userStopped || extra?.stream?.interrupted) return "interrupted";
  return variant === "error" ? "failed" : "done";
}

export function hasActivity({ thinking = "", toolEvents = [], extra }: ChatMessage): boolean {
  return toolEvents.length > 0 || /\S/.test(thinking) || Boolean(extra?.taskProgress?.tasks.length);
}

export function activitySummaryLabel(message: ChatMessage): string {
  const count = message.toolEvents?.filter(({ type }) => type === "tool_use").length ?? 0;
  const work = count > 0 || message.extra?.taskProgress ? t.taskWork() : t.thinkingWork();
  const status = runStatusOf(message);
  if (status === "interrupted") return t.workStopped({ work });
  const duration = message.extra?.stream?.durationMs;
  const parts = [count > 0 && t.toolsCalled({ count }), duration && t.took({ time: formatDuration(duration) })];
  const details = parts.filter(Boolean).join(t.comma());
  const outcome = status === "failed" ? t.workFailed({ work }) : t.workDone({ work });
  const label = status === "streaming" ? t.workRunning({ work }) : outcome;
  return details ? t.withDetails({ label, details }) : label;
}

export function formatDuration(ms: number): string {
  const whole = Math.max(1, Math.round(ms / 1000));
  const [hours, minutes, seconds] = [Math.floor(whole / 3600), Math.floor(whole / 60) % 60, whole % 60];
  if (hours > 0) return t.hoursAndMinutes({ hours, minutes });
  return minutes > 0 ? t.minutesAndSeconds({ minutes, seconds }) : t.seconds({ seconds });
}
