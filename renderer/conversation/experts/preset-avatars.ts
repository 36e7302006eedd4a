import type { IconName } from "../../ui-kit/index.ts";

/**
 * The pictures from which the person can choose without an upload, each an icon on a colour. They are drawn by the
 * build.
 */
export const PRESET_AVATARS: Readonly<Record<string, readonly [icon: IconName, color: string]>> = {
  "/avatars/expert-pen.svg": ["pen", "#2F6FDE"],
  "/avatars/expert-chart.svg": ["chart", "#0F8A7E"],
  "/avatars/expert-talk.svg": ["chat", "#C2557A"],
  "/avatars/expert-book.svg": ["reading", "#7A5BC7"],
  "/avatars/expert-shield.svg": ["shield", "#4A6572"],
  "/avatars/expert-announce.svg": ["announce", "#C4622D"],
  "/avatars/expert-task.svg": ["task", "#3B7F4B"],
  "/avatars/expert-globe.svg": ["globe", "#1D7FA6"],
  "/avatars/expert-tool.svg": ["tool", "#8A6D2F"],
  "/avatars/expert-star.svg": ["star", "#A8487F"],
};

/** A random picture other than the current one. */
export function randomAvatar(current?: string): string {
  const others = Object.keys(PRESET_AVATARS).filter((address) => address !== current);
  return others[Math.floor(Math.random() * others.length)] ?? "";
}
