import { useState } from "react";
import { INSPIRATION_CATEGORIES, type ProductType } from "../../../shared/conversation/index.ts";
import { Button, EmptyState, SegmentedControl, Tabs } from "../../ui-kit/index.ts";
import { ListScreen, SearchField } from "../screen-kit/index.ts";
import { Gallery } from "./gallery.tsx";
import styles from "./inspiration.module.css";
import { t } from "./texts.ts";

const TYPES = ["ppt", "xlsx", "markdown", "html", "image"] as const satisfies readonly ProductType[];

export function InspirationScreen() {
  const [category, setCategory] = useState("");
  const [productType, setProductType] = useState<ProductType | "">("");
  const [keyword, setKeyword] = useState("");
  function clear() {
    setCategory("");
    setProductType("");
    setKeyword("");
  }
  const none = (
    <EmptyState
      icon="search"
      title={t.none()}
      description={t.noneHint()}
      action={<Button onClick={clear}>{t.clear()}</Button>}
    />
  );
  return (
    <ListScreen title={t.title()} description={t.description()} isWide>
      <Tabs label={t.categories()} items={categoryTabs()} value={category} onChange={setCategory} />
      <div className={styles.filters}>
        <SegmentedControl
          label={t.productTypes()}
          items={[{ value: "", label: t.all() }, ...TYPES.map((value) => ({ value, label: t[value]() }))]}
          value={productType}
          onChange={setProductType}
        />
        <SearchField label={t.search()} query={keyword} onChange={setKeyword} />
      </div>
      <Gallery filter={{ category, keyword, productType }} none={none} />
    </ListScreen>
  );
}

/** The categories, beginning with a tab for all of them. */
function categoryTabs() {
  return [{ value: "", label: t.all() }, ...INSPIRATION_CATEGORIES.map((value) => ({ value, label: value }))];
}
