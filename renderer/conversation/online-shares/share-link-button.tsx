import { Button, showDialog } from "../../ui-kit/index.ts";
import type { ConversationShareProps } from "./conversation-share.tsx";
import { t } from "./texts.ts";

interface ShareLinkButtonProps {
  readonly disabled: boolean;
  /** Returns the picked messages. It is called on the click. */
  readonly picked: () => Omit<ConversationShareProps, "close">;
}

export function ShareLinkButton({ disabled, picked }: ShareLinkButtonProps) {
  async function open() {
    const { ConversationShare } = await import("./conversation-share.tsx");
    const shared = picked();
    showDialog((close) => <ConversationShare {...shared} close={close} />);
  }
  return (
    <Button variant="primary" icon="link" disabled={disabled} onClick={open}>
      {t.create()}
    </Button>
  );
}
