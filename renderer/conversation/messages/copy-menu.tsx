import { type MouseEvent, type ReactNode, useState } from "react";
import type { ChatMessage } from "../../../shared/conversation/index.ts";
import { plainMessageText } from "../../rich-content/index.ts";
import { MenuAt } from "../../ui-kit/index.ts";
import { copyOrSayWhyNot } from "../notices/index.ts";
import { answerOf } from "./activity/timeline.ts";
import { t } from "./texts.ts";

/** A context menu that copies the selected text, or else the text of the message under the pointer. */
export function useCopyMenu(
  rows: readonly ChatMessage[],
): readonly [open: (event: MouseEvent) => void, menu: ReactNode] {
  const [offer, setOffer] = useState<{ readonly x: number; readonly y: number; readonly text: string }>();
  function open(event: MouseEvent) {
    const { currentTarget, target, clientX: x, clientY: y } = event;
    // The click may have opened a card's own menu already, or come from a dialog, whose events React passes on to here.
    if (event.defaultPrevented || !(target instanceof Element) || !currentTarget.contains(target)) return;
    const hit = target.closest("[data-message-id]");
    const message = rows.find(({ id }) => id === hit?.getAttribute("data-message-id"));
    const selection = getSelection();
    const selected = selection?.containsNode(hit ?? currentTarget, true) && selection.toString();
    const text = selected || (message ? plainMessageText(answerOf(message).text) : "");
    if (!text.trim()) return;
    event.preventDefault();
    setOffer({ x, y, text });
  }
  const menu = offer && (
    <MenuAt
      point={offer}
      items={[
        { id: "message.copy", label: t.copy, icon: "copy", keys: ["Mod+C"], run: () => copyOrSayWhyNot(offer.text) },
      ]}
      onClose={() => setOffer(undefined)}
    />
  );
  return [open, menu];
}
