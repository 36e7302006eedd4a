/** A code to scan with a platform's own app, and whether somebody has done so. */
import { useCallback, useEffect, useRef, useState } from "react";
import { pause } from "../../../shared/index.ts";
import { callBackend } from "../backend-access/index.ts";
import { buildShareQrSvg } from "../online-shares/index.ts";

const CHECK_INTERVAL_MS = 2000;
/** This many checks take five minutes. After that time, no platform accepts the code. */
const MAX_CHECKS = 150;

interface ScanCode {
  readonly status: "none" | "making" | "waiting" | "scanned" | "authorized" | "expired" | "failed";
  /** The address of the code's picture, while it can be scanned. */
  readonly address?: string;
}

async function* followCode(id: string, signal: AbortSignal): AsyncGenerator<ScanCode> {
  yield { status: "making" };
  const { ticket, content } = await callBackend("channelCode", { params: { id } }, { signal });
  // The picture is drawn here, so that nothing has to be loaded from elsewhere.
  const address = `data:image/svg+xml,${encodeURIComponent(buildShareQrSvg(content))}`;
  yield { status: "waiting", address };
  for (let checks = 0; checks < MAX_CHECKS; checks++) {
    await pause(CHECK_INTERVAL_MS, signal);
    const { status } = await callBackend("channelCodeState", { params: { id, ticket } }, { signal }).catch(() => {
      signal.throwIfAborted();
      return { status: undefined };
    });
    if (status === "authorized" || status === "expired") return yield { status };
    if (status) yield { status, address };
  }
  yield { status: "expired" };
}

/** Creates codes and follows their state, until the component is unmounted. */
export function useScanCode(id: string, onAuthorized: () => void): readonly [code: ScanCode, make: () => void] {
  const [code, setCode] = useState<ScanCode>({ status: "none" });
  const run = useRef<AbortController>(undefined);
  const tell = useRef(onAuthorized);
  tell.current = onAuthorized;
  useEffect(() => () => run.current?.abort(), []);
  const make = useCallback(async () => {
    run.current?.abort();
    run.current = new AbortController();
    const { signal } = run.current;
    try {
      for await (const next of followCode(id, signal)) {
        if (signal.aborted) return;
        setCode(next);
        if (next.status === "authorized") tell.current();
      }
    } catch {
      if (!signal.aborted) setCode({ status: "failed" });
    }
  }, [id]);
  return [code, () => void make()];
}
