/** What was selected in the editor when its person turned to the thread's box. The next message is about that alone. */
import { create } from "zustand";
import type { DeckSelection, SurfaceHandle } from "../../../shared/surfaces/index.ts";
import type { OutgoingMessage } from "../chat/index.ts";
import { AboutChip } from "../screen-kit/index.ts";
import { buildSelectionEditPrompt } from "./prompts.ts";
import { sendBesideDeck } from "./sending.ts";
import { t } from "./texts.ts";

interface Picked {
  readonly documentId: string;
  readonly surface: SurfaceHandle;
  readonly selection: DeckSelection;
}

/** By thread. */
const usePicked = create<Readonly<Record<string, Picked | undefined>>>(() => ({}));

export function pickSelection(threadId: string, picked: Picked | undefined): void {
  usePicked.setState({ [threadId]: picked });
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

/** As `sendBesideDeck`. */
export async function sendAboutSelection(threadId: string, message: OutgoingMessage): Promise<boolean> {
  const picked = usePicked.getState()[threadId];
  if (!picked) return sendBesideDeck(threadId, message);
  const { documentId, surface, selection } = picked;
  const agentContent = buildSelectionEditPrompt(documentId, { ...selection, instruction: message.content });
  const isSent = await sendBesideDeck(threadId, { ...message, agentContent, pptxSurface: surface });
  if (isSent) pickSelection(threadId, undefined);
  return isSent;
}
