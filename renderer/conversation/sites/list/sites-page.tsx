import { useSearchParams } from "react-router";
import { MyPagesPanel } from "./my-pages-panel.tsx";
import { siteViewOf } from "./site-views.ts";

/** The list of sites. Its address says which view is used, and which site is open. */
export function SitesPage() {
  const [search, setSearch] = useSearchParams();
  const change = (name: string, value: string | undefined, replace: boolean) =>
    setSearch(
      (before) => {
        const next = new URLSearchParams(before);
        if (value === undefined) next.delete(name);
        else next.set(name, value);
        return next;
      },
      { replace },
    );
  return (
    <MyPagesPanel
      view={siteViewOf(search.get("view"))}
      onViewChange={(view) => change("view", view, true)}
      previewId={search.get("preview") ?? undefined}
      onOpenPreview={(id) => change("preview", id, false)}
      onClosePreview={() => change("preview", undefined, true)}
    />
  );
}
