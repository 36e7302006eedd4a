import { create } from "zustand";
import { ended } from "../../../shared/index.ts";

const RETRIES = 5;
const RETRY_MS = 3000;

type Loaded<Content> = Content & { readonly status: "loading" | "ready" | "failed" };
type Change<Content> = (before: Content) => Partial<Content>;

/**
 * Creates a list that many screens read, and that the page loads only once. `fallback` is shown until the backend has
 * answered.
 */
export function createCatalogue<Content extends object>(ask: () => Promise<Content>, fallback: Content) {
  const useCatalogue = create<Loaded<Content>>(() => ({ ...fallback, status: "loading" }));
  let confirmed = fallback;
  const unconfirmed = new Set<Change<Content>>();
  let latest = 0;
  let first: Promise<void> | undefined;

  function publish(status = useCatalogue.getState().status): void {
    let content = confirmed;
    for (const change of unconfirmed) content = { ...content, ...change(content) };
    useCatalogue.setState({ ...content, status }, true);
  }

  /** Shows contents that were pushed by the backend. They are newer than the answer to any request under way. */
  function show(content: Content): void {
    latest++;
    confirmed = content;
    publish("ready");
  }

  /**
   * Shows a change at once, and reverts it if `store` fails. Until it is stored, it is also applied to newly loaded
   * content, which may lack it.
   */
  async function change(own: Change<Content>, store: () => Promise<unknown>): Promise<void> {
    unconfirmed.add(own);
    publish();
    try {
      await store();
      confirmed = { ...confirmed, ...own(confirmed) };
    } finally {
      unconfirmed.delete(own);
      publish();
      void load();
    }
  }

  /** Loads the list again. Throws when the backend doesn't answer; the shown contents then stay. */
  async function refresh(): Promise<void> {
    const own = ++latest;
    try {
      const content = await ask();
      if (own === latest) show(content);
    } catch (error) {
      if (useCatalogue.getState().status === "loading") publish("failed");
      throw error;
    }
  }

  /** Like `refresh`, but never throws. Failures only show in the status. */
  const load = () => ended(refresh());

  /**
   * Loads the list if nobody has done so yet, and tries again a few times if that fails. Returns a function that ends
   * the attempts.
   */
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

  return { useCatalogue, show, change, refresh, load, follow };
}
