import { create } from "zustand";

/** The id that is used for the thread that the home screen will create. */
export const NEW_THREAD = "__new__";

export interface PendingChatInsert {
  readonly threadId: string;
  readonly text: string;
  /** Whether the text replaces the whole draft. Otherwise, it is added on a line of its own. */
  readonly replaceAll?: boolean;
  /**
   * Whether the text returns by itself, such as a message that couldn't be sent. The person may be typing the next one
   * by then, so the caret and the focus stay where they are.
   */
  readonly isReturned?: boolean;
  /**
   * Whether the person typed this text before the composer had the focus. It then goes before the text that was typed
   * there since.
   */
  readonly isTypedAhead?: boolean;
  /** Whether the text is a template, whose `{{blanks}}` become fields. */
  readonly isTemplate?: boolean;
  /** Files to attach to the draft. */
  readonly files?: readonly File[];
}

export const usePendingInserts = create<readonly PendingChatInsert[]>(() => []);

/** Passes a text to a thread's composer, which inserts it as soon as it is visible. Nothing is sent. */
export function setPendingChatInsert(insert: PendingChatInsert): void {
  usePendingInserts.setState((waiting) => [...waiting, insert], true);
}

export function takePendingInserts(threadId: string): PendingChatInsert[] {
  const waiting = usePendingInserts.getState();
  const taken = waiting.filter((insert) => insert.threadId === threadId);
  if (taken.length > 0)
    usePendingInserts.setState(
      waiting.filter((insert) => !taken.includes(insert)),
      true,
    );
  return taken;
}
