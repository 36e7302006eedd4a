import { useState } from "react";
import type { Site } from "../../../../shared/conversation/index.ts";
import { Button } from "../../../ui-kit/index.ts";
import { deleteSites } from "../actions.tsx";
import styles from "../sites.module.css";
import { t } from "../texts.ts";

/** The selected sites, or undefined while none are being selected. Deleted sites are removed from the selection. */
export function useSiteSelection(sites: readonly Site[]) {
  const [ticked, setTicked] = useState<ReadonlySet<string>>();
  const selected = sites.filter(({ id }) => ticked?.has(id));
  return {
    isOn: ticked !== undefined,
    selected,
    begin: () => setTicked(new Set()),
    end: () => setTicked(undefined),
    toggle(id: string) {
      const others = new Set(ticked);
      setTicked(others.delete(id) ? others : others.add(id));
    },
    toggleAll: () => setTicked(new Set(selected.length === sites.length ? [] : sites.map(({ id }) => id))),
  };
}

export type SiteSelection = ReturnType<typeof useSiteSelection>;

/** The actions on selected sites, in the list's toolbar. */
export function SelectionBar({ selection: { selected, end } }: { readonly selection: SiteSelection }) {
  async function deleteSelected() {
    if (await deleteSites(selected)) end();
  }
  return (
    <>
      <Button onClick={end}>{t.endBatch()}</Button>
      <span role="status" className={styles.selected}>
        {t.selected({ n: selected.length })}
      </span>
      <Button variant="danger" disabled={selected.length === 0} onClick={deleteSelected}>
        {t.delete()}
      </Button>
    </>
  );
}
