/**
 * The elements that were selected in a presentation when the person moved to the thread's composer. The next message is
 * only about these.
 */
import { create } from "zustand";
import { withDeadline } from "../../../shared/index.ts";
import type { DeckSelection, SurfaceHandle } from "../../../shared/surfaces/index.ts";
import type { OutgoingMessage } from "../chat/index.ts";
import { AboutChip } from "../screen-kit/index.ts";
import { buildSelectionEditPrompt } from "./prompts.ts";
import { selectionBlocks } from "./selection-picture.ts";
import { sendBesideDeck } from "./sending.ts";
import { t } from "./texts.ts";

/**
 * The time that a message waits for the picture of the selection. Usually, it was drawn while the person was writing.
 */
const PICTURE_MS = 500;

interface Picked {
  readonly documentId: string;
  readonly surface: SurfaceHandle;
  readonly selection: DeckSelection;
  /**
   * The picture of the selection. It is requested immediately, since the selection may have changed when the message is
   * sent.
   */
  readonly shown: ReturnType<typeof selectionBlocks>;
}

/** The selected elements for each thread. */
const usePicked = create<Readonly<Record<string, Picked | undefined>>>(() => ({}));

export function pickSelection(threadId: string, picked: Omit<Picked, "shown"> | undefined): void {
  usePicked.setState({ [threadId]: picked && { ...picked, shown: selectionBlocks(picked.surface) } });
}

export function PickedSelection({ threadId }: { readonly threadId: string }) {
  const selection = usePicked((picked) => picked[threadId]?.selection);
  if (!selection) return null;
  return (
    <AboutChip icon="select" removeLabel={t.forgetSelection()} onRemove={() => pickSelection(threadId, undefined)}>
      {t.selected({ page: selection.slideIndex + 1, n: selection.selectedIds.length })}
    </AboutChip>
  );
}

/**
 * Sends a message about the selected elements, or an ordinary message if there are none. Returns whether it was sent.
 */
export async function sendAboutSelection(threadId: string, message: OutgoingMessage): Promise<boolean> {
  const picked = usePicked.getState()[threadId];
  if (!picked) return sendBesideDeck(threadId, message);
  const { documentId, surface, selection, shown } = picked;
  const agentContent = buildSelectionEditPrompt(documentId, { ...selection, instruction: message.content });
  const about = {
    agentContent,
    pptxSurface: surface,
    displayContentBlocks: await withDeadline(shown, PICTURE_MS, () => []),
  };
  const isSent = await sendBesideDeck(threadId, { ...message, ...about });
  if (isSent) pickSelection(threadId, undefined);
  return isSent;
}
