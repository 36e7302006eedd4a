import { useState } from "react";
import { Dialog, defineMessages, Field, showDialog, TextArea } from "../../ui-kit/index.ts";
import { canEditSlide, type EditorCommand, hasSelection, reportFailure, runtime } from "../editor/index.ts";
import { lacksConversation, sendToConversation } from "./conversation.ts";

const t = defineMessages({
  edit: ["AI 修改所选", "Edit Selection with AI"],
  selectFirst: ["请先在幻灯片上选择对象。", "Select an object on the slide first."],
  instruction: ["想怎样修改所选的 {count} 个对象？", "How should the selection ({count}) change?"],
  example: ["例如：精简为三条要点，语气更正式", "For example: cut it to three points, in a more formal tone"],
  send: ["发送", "Send"],
});

const MAX_INSTRUCTION_LENGTH = 2000;

/** It stays open after a failure, so that the instruction need not be typed again. */
function InstructionDialog({ count, close }: { readonly count: number; readonly close: () => void }) {
  const [instruction, setInstruction] = useState("");
  const [isSending, setSending] = useState(false);
  async function send() {
    setSending(true);
    const text = instruction.trim();
    if (await sendToConversation(text, () => runtime.requestSelectionEdit(text)).catch(reportFailure)) close();
    else setSending(false);
  }
  return (
    <Dialog
      title={t.edit()}
      submitLabel={t.send()}
      submitDisabled={!instruction.trim()}
      busy={isSending}
      onSubmit={send}
      onClose={close}
    >
      <Field label={t.instruction({ count })}>
        <TextArea
          rows={4}
          maxLength={MAX_INSTRUCTION_LENGTH}
          placeholder={t.example()}
          value={instruction}
          onValueChange={setInstruction}
        />
      </Field>
    </Dialog>
  );
}

export const editSelectionByAi: EditorCommand = {
  id: "review.editSelection",
  label: t.edit,
  icon: "magic",
  hidden: lacksConversation,
  enabled: (state) => canEditSlide(state) && hasSelection(state),
  whyUnavailable: t.selectFirst,
  run: ({ selectedIds }) => showDialog((close) => <InstructionDialog count={selectedIds.length} close={close} />),
};
