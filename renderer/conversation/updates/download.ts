/**
 * Downloads and installs new versions. The backend downloads and checks them; the desktop then takes over, quits the
 * program and starts the installation.
 */
import { create } from "zustand";
import type { DownloadProgress } from "../../../shared/conversation/index.ts";
import { ended, errorMessage } from "../../../shared/index.ts";
import { toast } from "../../ui-kit/index.ts";
import { callBackend } from "../backend-access/index.ts";
import { invokeDesktopChannel } from "../desktop/index.ts";
import { requestDesktopNotice } from "../notices/index.ts";
import { t } from "./texts.ts";

const POLL_MS = 1000;

interface UpdateDownload {
  /** The id of the download. Empty if there is none. */
  readonly taskId: string;
  readonly progress?: DownloadProgress | undefined;
}

const NOTHING: UpdateDownload = { taskId: "", progress: undefined };
const useUpdateDownload = create<UpdateDownload>(() => NOTHING);

const taskOf = (version: string) => `version-${version}`;

/** The download of this version. One of an older version doesn't count. */
export function useDownloadOf(version: string): UpdateDownload {
  return useUpdateDownload((download) => (download.taskId === taskOf(version) ? download : NOTHING));
}

export async function startUpdateDownload(version: string): Promise<void> {
  const taskId = taskOf(version);
  useUpdateDownload.setState({ taskId, progress: undefined });
  await follow(taskId, "startDownload");
}

async function follow(taskId: string, route: "startDownload" | "downloadStatus"): Promise<void> {
  const progress = await callBackend(route, { body: { taskId } }).catch(
    (error): DownloadProgress => ({
      status: "error",
      totalBytes: 0,
      receivedBytes: 0,
      errorMessage: errorMessage(error) || t.downloadFailed(),
    }),
  );
  // The download may have been cancelled meanwhile.
  if (useUpdateDownload.getState().taskId !== taskId) return;
  useUpdateDownload.setState({ progress });
  if (progress.status === "downloading") setTimeout(follow, POLL_MS, taskId, "downloadStatus");
  if (progress.status === "completed") announceDownload(taskId);
}

/** Tells the person that the download is complete, since they may be busy elsewhere by then. */
function announceDownload(taskId: string): void {
  const title = t.downloaded();
  const body = t.downloadedText({ version: taskId.replace(/^version-/, "") });
  toast(body, { tone: "success", title, duration: 10_000 });
  requestDesktopNotice({ title, body, type: "success" });
}

export async function cancelUpdateDownload(): Promise<void> {
  const { taskId } = useUpdateDownload.getState();
  await callBackend("cancelDownload", { body: { taskId } });
  useUpdateDownload.setState(NOTHING);
  await ended(callBackend("clearDownload", { body: { taskId } }));
}

/** Installs the downloaded version. The program quits for that, after the person has saved their open documents. */
export async function requestUpdateInstall(): Promise<void> {
  const { taskId } = useUpdateDownload.getState();
  try {
    const { handoffToken } = await callBackend("requestInstall", { body: { taskId } });
    await invokeDesktopChannel("update.install", { taskId, handoffToken });
  } catch {
    toast(t.notInstalled(), { tone: "error" });
  }
}
