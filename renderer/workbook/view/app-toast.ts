import { toast } from "../../ui-kit/index.ts";

let closeLast: (() => void) | undefined;

/** What the view has to say, one thing at a time; an error stays longer. */
export function showAppToast(text: string, kind: "info" | "success" | "error" = "info"): void {
  closeLast?.();
  closeLast = text ? toast(text, { tone: kind, duration: kind === "error" ? 4000 : 2000 }) : undefined;
}
