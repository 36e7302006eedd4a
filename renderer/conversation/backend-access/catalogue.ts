import { create } from "zustand";
import { ended } from "../../../shared/index.ts";

const RETRIES = 5;
const RETRY_MS = 3000;

type Loaded<Content> = Content & { readonly status: "loading" | "ready" | "failed" };

/** A list that many screens read, and that the page loads once. `fallback` stands in until the backend has answered. */
export function createCatalogue<Content extends object>(ask: () => Promise<Content>, fallback: Content) {
  const useCatalogue = create<Loaded<Content>>(() => ({ ...fallback, status: "loading" }));
  let latest = 0;
  let first: Promise<void> | undefined;

  /** For what came by itself. It is newer than any answer that is still awaited. */
  function show(content: Content): void {
    latest++;
    useCatalogue.setState({ ...content, status: "ready" }, true);
  }

  /** Throws when the backend doesn't answer. What is shown then stays. */
  async function refresh(): Promise<void> {
    const own = ++latest;
    try {
      const content = await ask();
      if (own === latest) show(content);
    } catch (error) {
      if (useCatalogue.getState().status === "loading") useCatalogue.setState({ ...fallback, status: "failed" }, true);
      throw error;
    }
  }

  /** The same, for those who look at the status or need not know. */
  const load = () => ended(refresh());

  /** Loads it, unless somebody has. While that fails it tries again a few times. Gives a function that ends that. */
  function follow(): () => void {
    let timer: ReturnType<typeof setTimeout> | undefined;
    let hasEnded = false;
    async function attempt(retries: number) {
      if (useCatalogue.getState().status === "ready") return;
      first ??= refresh();
      try {
        await first;
      } catch {
        first = undefined;
        if (!hasEnded && retries > 0) timer = setTimeout(attempt, RETRY_MS, retries - 1);
      }
    }
    void attempt(RETRIES);
    return () => {
      hasEnded = true;
      clearTimeout(timer);
    };
  }

  return { useCatalogue, show, refresh, load, follow };
}
