import { useCallback, useMemo } from "react";
import { CHAT_DIALECT, isDrawable, parseInWorker, READ_AT_ONCE, withHeaderAsCode } from "../../rich-content/index.ts";
import { type Loaded, useLoaded } from "../reading.ts";
import { prepareReport, type Report } from "./report.ts";

/** The value is undefined for a text that should be shown as it was written. */
export function useReport(source: string, provenance?: string, citations?: string): Loaded<Report | undefined> {
  const isShort = source.length <= READ_AT_ONCE;
  const atOnce = useMemo(() => {
    const parsed = isShort ? CHAT_DIALECT.parse(withHeaderAsCode(source)) : undefined;
    return parsed && isDrawable(parsed) ? prepareReport(source, provenance, citations, parsed) : undefined;
  }, [isShort, source, provenance, citations]);
  const apart = useLoaded(
    useCallback(
      async (signal) => {
        if (isShort) return undefined;
        const parsed = await parseInWorker(withHeaderAsCode(source), signal);
        return { source, report: parsed && prepareReport(source, provenance, citations, parsed) };
      },
      [isShort, source, provenance, citations],
    ),
  );
  if (isShort) return { status: "ok", value: atOnce };
  if (apart.status === "error") return apart;
  const found = apart.status === "ok" ? apart.value : undefined;
  // The previous revision remains visible until the next one has been read.
  return found?.report || found?.source === source ? { status: "ok", value: found.report } : { status: "loading" };
}
