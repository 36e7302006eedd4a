/** Waits until the services respond, which must happen before the window leaves the splash page. */
import { CodedError, pause } from "../../../shared/index.ts";
import { nativeHostExitedError } from "../native/diagnostics.ts";
import { apiRoute, type ProbeResult, probeGet, QUORVEL_API_IDENTITY_PATTERN } from "../probe.ts";
import type { ServiceUrls } from "./addresses.ts";
import { mayHaveLeftServices, type ServiceHostHandle, watchChildEnd } from "./handle.ts";

const PROBE_TIMEOUT_MS = 1500;

class LocalServicesTimeoutError extends CodedError<"LOCAL_SERVICES_TIMEOUT"> {
  constructor(message: string) {
    super("LOCAL_SERVICES_TIMEOUT", message);
  }
}

interface Readiness {
  readonly frontendReady: boolean;
  readonly apiReady: boolean;
}

interface ReadinessOptions extends ServiceUrls {
  /** The host. If it ends, the wait fails at once. */
  readonly serviceHandle?: ServiceHostHandle | undefined;
  readonly timeoutMs?: number;
  readonly pollIntervalMs?: number;
  readonly onProgress?: (readiness: Readiness) => void;
  readonly signal?: AbortSignal;
}

export async function waitForServices(options: ReadinessOptions): Promise<void> {
  const { frontendUrl, apiUrl, timeoutMs = 180_000, pollIntervalMs = 1000, onProgress } = options;
  const { signal, cleanup } = createNativeHostExitSignal(options);
  try {
    const deadline = Date.now() + timeoutMs;
    while (true) {
      const isFinalCycle = Date.now() >= deadline;
      const { frontendReady, apiReady, diagnostics } = await probeServiceCycle(options, signal);
      onProgress?.({ frontendReady, apiReady });
      if (apiReady) return;
      if (isFinalCycle) {
        throw new LocalServicesTimeoutError(
          `LOCAL_SERVICES_TIMEOUT: timed out waiting for frontend=${frontendUrl}, api=${apiUrl} after ${timeoutMs}ms (${diagnostics})`,
        );
      }
      await pause(pollIntervalMs, signal);
    }
  } finally {
    cleanup();
  }
}

/** Creates a signal that fires with the caller's signal, or when the host ends. */
function createNativeHostExitSignal({ serviceHandle, signal }: ReadinessOptions) {
  if (!serviceHandle) return { signal, cleanup() {} };
  const death = new AbortController();
  const { ended, cleanup } = watchChildEnd(serviceHandle.child);
  void ended.then(() => {
    if (!mayHaveLeftServices(serviceHandle)) death.abort(nativeHostExitedError(serviceHandle));
  });
  return { signal: signal ? AbortSignal.any([signal, death.signal]) : death.signal, cleanup };
}

async function probeServiceCycle({ frontendUrl, apiUrl }: ServiceUrls, signal?: AbortSignal) {
  const probe = async (url: string) => {
    const result = await probeGet(url, PROBE_TIMEOUT_MS, signal);
    signal?.throwIfAborted();
    return result;
  };
  const problem = ({ error, status }: ProbeResult) => error ?? `status ${status}`;

  const page = await probe(frontendUrl);
  if (!page.ok) {
    return { frontendReady: false, apiReady: false, diagnostics: `frontend: ${problem(page)}, api: not probed` };
  }
  const health = await probe(apiRoute(apiUrl, "/health"));
  const diagnostics = `frontend: last-probe=200, api: ${problem(health)}`;
  return { frontendReady: true, apiReady: isOurApi(health), diagnostics };
}

function isOurApi({ ok, body }: ProbeResult): boolean {
  return ok && QUORVEL_API_IDENTITY_PATTERN.test(body);
}

export async function isFrontendReady(frontendUrl: string, timeoutMs = PROBE_TIMEOUT_MS): Promise<boolean> {
  return (await probeGet(frontendUrl, timeoutMs)).ok;
}

export async function isApiReady(apiUrl: string, timeoutMs = PROBE_TIMEOUT_MS): Promise<boolean> {
  return isOurApi(await probeGet(apiRoute(apiUrl, "/health"), timeoutMs));
}
