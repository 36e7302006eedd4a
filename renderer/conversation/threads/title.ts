import type { Thread } from "../../../shared/conversation/index.ts";
import { t } from "./texts.ts";

export function threadTitle(thread: Pick<Thread, "title"> | undefined): string {
  return thread?.title || t.untitled();
}
