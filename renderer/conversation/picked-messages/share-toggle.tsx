import { IconButton } from "../../ui-kit/index.ts";
import { startSharing, stopSharing, useIsSharing } from "./selection.ts";
import { t } from "./texts.ts";

/** Puts boxes beside the messages of a thread, and takes them away. */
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
