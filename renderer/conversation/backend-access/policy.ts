/** The distribution policy, which says what this edition offers. */
import { create } from "zustand";
import { type CloudFeature, type DistributionPolicy, LOCAL_POLICY } from "../../../shared/conversation/index.ts";
import { BackendError, callBackend } from "./call-backend.ts";

const FIRST_PAUSE_MS = 2000;
const MAX_PAUSE_MS = 30_000;

interface PolicyState {
  /** The built-in policy until the backend has answered. */
  readonly policy: DistributionPolicy;
  readonly status: "waiting" | "loaded" | "failed";
}

export const useDistributionPolicy = create<PolicyState>(() => ({ policy: LOCAL_POLICY, status: "waiting" }));

/** Whether this edition has a feature. */
export function offers(feature: CloudFeature): boolean {
  return useDistributionPolicy.getState().policy.features.includes(feature);
}

export function useOffers(feature: CloudFeature): boolean {
  return useDistributionPolicy(({ policy }) => policy.features.includes(feature));
}

function mayPass(error: unknown): boolean {
  return error instanceof BackendError && ([0, 408, 429].includes(error.status) || error.status >= 500);
}

/** Asks for the policy until the backend is ready, with growing pauses. Returns a function that ends that. */
export function loadDistributionPolicy(): () => void {
  const run = new AbortController();
  const options = { signal: run.signal, cookieOnly: true, suppressAuthRedirect: true };
  let timer: ReturnType<typeof setTimeout> | undefined;
  async function attempt(pause: number) {
    try {
      useDistributionPolicy.setState({
        policy: await callBackend("distributionPolicy", {}, options),
        status: "loaded",
      });
    } catch (error) {
      if (run.signal.aborted) return;
      useDistributionPolicy.setState(({ status }) => ({ status: status === "loaded" ? status : "failed" }));
      if (mayPass(error)) timer = setTimeout(attempt, pause, Math.min(2 * pause, MAX_PAUSE_MS));
    }
  }
  void attempt(FIRST_PAUSE_MS);
  return () => {
    run.abort();
    clearTimeout(timer);
  };
}
