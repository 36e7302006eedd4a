import { useEffect, useState } from "react";
import { BackendError, callBackend } from "../../backend-access/index.ts";

export function useWatermarkSwitch(enabled = true) {
  const [isOn, setOn] = useState(false);
  const [loading, setLoading] = useState(true);
  const [submitting, setSubmitting] = useState(false);
  useEffect(() => {
    if (!enabled) return;
    const view = new AbortController();
    const { signal } = view;
    setLoading(true);
    callBackend("watermark", {}, { signal })
      .then(({ waterMarkSwitch }) => !signal.aborted && setOn(waterMarkSwitch === true))
      .catch(() => undefined)
      .finally(() => !signal.aborted && setLoading(false));
    return () => view.abort();
  }, [enabled]);

  async function setEnabled(value: boolean): Promise<"ok" | "not-modifiable" | "error"> {
    setSubmitting(true);
    try {
      const { waterMarkSwitch } = await callBackend("setWatermark", { body: { waterMarkSwitch: value } });
      setOn(waterMarkSwitch === true);
      return "ok";
    } catch (error) {
      return error instanceof BackendError && error.status === 403 ? "not-modifiable" : "error";
    } finally {
      setSubmitting(false);
    }
  }
  return { enabled: isOn, loading, submitting, setEnabled };
}
