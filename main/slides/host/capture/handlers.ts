/** Takes a picture or a video of a screen or window, for an editor whose user has just requested that. */
import type { PickedFile } from "../../../../pptx-runtime/page-service/index.ts";
import { captureStill, recordScreen } from "../../../base/index.ts";
import { showError } from "../dialogs/error-box.ts";
import { spendTrustedInput } from "../input/trusted-input.ts";
import { pngForPage } from "../media/png-for-page.ts";
import type { Caller, InternalHandlers } from "../messages/internal-handlers.ts";
import { isLive } from "../state/lookups.ts";

export const captureHandlers = {
  requestDisplayCaptureGrant(caller, { kinds }) {
    const { host, editor, entry } = caller;
    return spendTrustedInput(caller) ? { grant: host.displayCapture.grant(editor.id, entry.viewEpoch, kinds) } : null;
  },

  async captureDisplay(caller, { grant }) {
    const png = await captureStill(caller.host.options.app, caller.editor, spendGrant(caller, grant));
    return png ? pngForPage(caller, png) : null;
  },

  async recordDisplay(caller, { grant }) {
    const { host, editor } = caller;
    const recording = await recordScreen(host.options, editor, spendGrant(caller, grant));
    editor.recording = recording;
    return recording ? { playsElsewhere: recording.playsElsewhere } : null;
  },

  stopDisplayRecording: ({ editor }) => editor.recording?.stop(),
} satisfies InternalHandlers;

function spendGrant({ host, editor, entry }: Caller, token: string) {
  const grant = host.displayCapture.spend(editor.id, entry.viewEpoch, token);
  if (!grant || !editor.page.isFocused) throw new Error("Display capture requires a focused editor and its grant");
  return grant.kinds;
}

/** Returns the recording once it has ended. */
export async function takeRecording({ host, editor }: Caller): Promise<PickedFile | null> {
  const { recording } = editor;
  if (!recording) return null;
  try {
    return { ...(await recording.video), ext: "mp4", name: "屏幕录制.mp4" };
  } catch (error) {
    // If the editor is still there, its page reports the failure.
    if (!isLive(host, editor)) void showError(host, "屏幕录制已中断，没有插入演示文稿", error);
    throw error;
  } finally {
    editor.recording = undefined;
  }
}
