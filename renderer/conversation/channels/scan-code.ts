/** A code that is scanned with the platform's own app, and whether somebody has. */
import { useCallback, useEffect, useRef, useState } from "react";
import { pause } from "../../../shared/index.ts";
import { callBackend } from "../backend-access/index.ts";
import { buildShareQrSvg } from "../online-shares/index.ts";

const LOOK_MS = 2000;
/** Five minutes, after which no platform takes a code. */
const MOST_LOOKS = 150;

interface ScanCode {
  readonly status: "none" | "making" | "waiting" | "scanned" | "authorized" | "expired" | "failed";
  /** Of the picture, while it can be scanned. */
  readonly address?: string;
}

async function* followCode(id: string, signal: AbortSignal): AsyncGenerator<ScanCode> {
  yield { status: "making" };
  const { ticket, content } = await callBackend("channelCode", { params: { id } }, { signal });
  // Drawn here, so that no picture is fetched from elsewhere.
  const address = `data:image/svg+xml,${encodeURIComponent(buildShareQrSvg(content))}`;
  yield { status: "waiting", address };
  for (let looks = 0; looks < MOST_LOOKS; looks++) {
    await pause(LOOK_MS, signal);
    const { status } = await callBackend("channelCodeState", { params: { id, ticket } }, { signal }).catch(() => {
      signal.throwIfAborted();
      return { status: undefined };
    });
    if (status === "authorized" || status === "expired") return yield { status };
    if (status) yield { status, address };
  }
  yield { status: "expired" };
}

/** Ends when the view does. */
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
