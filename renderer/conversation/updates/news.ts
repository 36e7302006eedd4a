/** Checks for new versions. Only editions with an update service ever find any. */
import { create } from "zustand";
import { dateText, type RouteAnswer } from "../../../shared/conversation/index.ts";
import { runUnobserved } from "../../../shared/index.ts";
import { callBackend, offers } from "../backend-access/index.ts";
import { stopAll } from "../base/index.ts";
import { BUILD_VERSION, compareVersions } from "../diagnostics/index.ts";
import { registerReconnectCallback } from "../socket/index.ts";

export type VersionNews = RouteAnswer<"version">;

export const useVersionNews = create<{ readonly news?: VersionNews | undefined }>(() => ({}));

/** The check is repeated, because the program may stay open for days. */
const CHECK_MS = 4 * 60 * 60_000;

export async function checkVersion(): Promise<void> {
  if (!offers("updates")) return;
  const news = await callBackend("version");
  const isNewer = compareVersions(news.lastversion, BUILD_VERSION) > 0;
  useVersionNews.setState({ news: isNewer ? news : undefined });
}

export function followVersions(): () => void {
  const check = () => runUnobserved(checkVersion);
  check();
  const timer = setInterval(check, CHECK_MS);
  return stopAll([registerReconnectCallback(check), () => clearInterval(timer)]);
}

const NOTES_HEADER = /^【更新速递】[^\n]*\n?/;

export function stripReleaseNotesHeader(text: string): string {
  return text.replace(NOTES_HEADER, "").trimStart();
}

/** Formats a date as YYYY-MM-DD in local time. */
export function formatReleaseDate(value: string | undefined): string {
  const date = new Date(value ?? "");
  return Number.isNaN(date.getTime()) ? "—" : dateText(date);
}
