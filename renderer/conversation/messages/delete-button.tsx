import { IconButton } from "../../ui-kit/index.ts";
import { deleteExchange } from "../chat/index.ts";
import { t } from "./texts.ts";

export function DeleteButton({ threadId, messageId }: { readonly threadId: string; readonly messageId: string }) {
  return <IconButton icon="delete" size="sm" label={t.delete()} onClick={() => deleteExchange(threadId, messageId)} />;
}
