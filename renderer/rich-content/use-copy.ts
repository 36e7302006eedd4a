import { useEffect, useState } from "react";
import { toast } from "../ui-kit/index.ts";
import { useHost } from "./host.ts";
import { t } from "./texts.ts";

const writeText = (text: string) =>
  navigator.clipboard.writeText(text).then(
    () => true,
    () => false,
  );

/**
 * `copy` first tries the function `first`, if given, and then copies the text. `copied` is true for some time after
 * each success.
 */
export function useCopy(feedbackMs: number) {
  const { copyText = writeText } = useHost();
  const [success, setSuccess] = useState<object>();
  useEffect(() => {
    if (!success) return;
    const timer = setTimeout(() => setSuccess(undefined), feedbackMs);
    return () => clearTimeout(timer);
  }, [success, feedbackMs]);
  async function copy(text: string, first?: () => Promise<boolean>) {
    if ((await first?.()) || (await copyText(text))) setSuccess({});
    else toast(t.copyFailed(), { tone: "error" });
  }
  return { copied: success !== undefined, copy };
}
