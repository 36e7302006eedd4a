import type { LucideIcon } from "lucide-react";
import { type ReactNode, useState } from "react";
import { Dialog, defineMessages, Gallery, inLanguage, NoSearchResultsState, TextInput } from "../ui-kit/index.ts";
import styles from "./icon-dialog.module.css";
import { ICON_LIBRARY } from "./icons.ts";

const t = defineMessages({
  title: ["插入图标", "Insert icon"],
  insert: ["插入", "Insert"],
  icons: ["图标", "Icons"],
  search: ["搜索图标", "Search icons"],
});

interface Props {
  /** How the icons are to look, beside the search. */
  readonly looks: ReactNode;
  readonly preview: (glyph: LucideIcon) => ReactNode;
  readonly close: () => void;
  /** The dialog has closed by then. */
  readonly insert: (glyph: LucideIcon, name: string) => void;
}

/** Lets people choose an icon. Both editors use this. */
export function IconLibraryDialog({ looks, preview, close, insert }: Props) {
  const [query, setQuery] = useState("");
  const [pickedId, setPickedId] = useState<string>();
  const words = query.trim().toLowerCase();
  const sections = ICON_LIBRARY.map(({ title, icons }) => ({
    title,
    items: icons
      .filter(([, zh, en]) => `${zh} ${en} ${title()}`.toLowerCase().includes(words))
      .map(([glyph, zh, en]) => ({
        id: en,
        glyph,
        label: inLanguage([zh, en]),
        preview: preview(glyph),
      })),
  }));
  const found = sections.flatMap(({ items }) => items);
  const picked = found.find(({ id }) => id === pickedId);

  function submit() {
    if (!picked) return;
    close();
    insert(picked.glyph, picked.label);
  }
  return (
    <Dialog
      title={t.title()}
      width={660}
      onClose={close}
      onSubmit={submit}
      submitLabel={t.insert()}
      submitDisabled={!picked}
    >
      <div className={styles.looks}>
        <TextInput aria-label={t.search()} placeholder={t.search()} value={query} onValueChange={setQuery} />
        {looks}
      </div>
      <div className={styles.icons}>
        {found.length === 0 ? (
          <NoSearchResultsState />
        ) : (
          <Gallery
            label={t.icons()}
            sections={sections}
            selected={pickedId}
            columns={10}
            itemWidth={56}
            itemHeight={52}
            onPick={setPickedId}
            onConfirm={submit}
          />
        )}
      </div>
    </Dialog>
  );
}
