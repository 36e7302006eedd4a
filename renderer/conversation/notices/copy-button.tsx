import { useEffect, useState } from "react";
import { IconButton, toast } from "../../ui-kit/index.ts";
import { writeClipboardText } from "../desktop/index.ts";
import { t } from "./texts.ts";

const FEEDBACK_MS = 2000;

interface CopyButtonProps {
  /** The text to copy. A function is called on the click. */
  readonly text: string | (() => string);
  readonly label?: string;
  readonly size?: "xs" | "sm";
}

export async function copyOrSayWhyNot(text: string): Promise<boolean> {
  if (!text.trim()) return false;
  const isCopied = await writeClipboardText(text);
  if (!isCopied) toast(t.copyFailed(), { tone: "error" });
  return isCopied;
}

export function CopyButton({ text, label = t.copy(), size = "sm" }: CopyButtonProps) {
  // Counts the clicks, so that each of them restarts the time for which the success is shown.
  const [copies, setCopies] = useState(0);
  useEffect(() => {
    if (copies === 0) return;
    const timer = setTimeout(setCopies, FEEDBACK_MS, 0);
    return () => clearTimeout(timer);
  }, [copies]);
  async function copy() {
    if (await copyOrSayWhyNot(typeof text === "string" ? text : text())) setCopies((count) => count + 1);
  }
  return <IconButton icon={copies ? "check" : "copy"} size={size} label={copies ? t.copied() : label} onClick={copy} />;
}
