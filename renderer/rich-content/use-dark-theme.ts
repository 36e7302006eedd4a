import { useSyncExternalStore } from "react";

function subscribe(listener: () => void): () => void {
  const observer = new MutationObserver(listener);
  observer.observe(document.documentElement, { attributeFilter: ["data-ui-theme"] });
  return () => observer.disconnect();
}

/** Whether the theme is dark, for libraries with colours of their own. */
export function useDarkTheme(): boolean {
  return useSyncExternalStore(
    subscribe,
    () => document.documentElement.dataset.uiTheme === "dark",
    () => false,
  );
}
