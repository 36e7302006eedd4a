import { IconButton } from "../../ui-kit/index.ts";
import { startSharing, stopSharing, useIsSharing } from "./selection.ts";
import { t } from "./texts.ts";

/** Starts and ends the picking of messages in a thread. */
export function ShareToggle({ threadId }: { readonly threadId: string }) {
  const isSharing = useIsSharing(threadId);
  return (
    <IconButton
      icon="share"
      label={t.share()}
      aria-pressed={isSharing}
      onClick={() => (isSharing ? stopSharing() : startSharing(threadId))}
    />
  );
}
