import { useRef, useState } from "react";
import { Link } from "react-router";
import { Tabs } from "../../ui-kit/index.ts";
import { PATHS } from "../base/index.ts";
import { categoryTabs } from "./category-tabs.ts";
import { Gallery } from "./gallery.tsx";
import styles from "./inspiration.module.css";
import { t } from "./texts.ts";

const SHOWN = 8;

export function HomeCases() {
  const [category, setCategory] = useState("");
  const section = useRef<HTMLElement>(null);
  return (
    <section ref={section} aria-label={t.title()} className={styles.home}>
      <header>
        <h2>{t.title()}</h2>
        <span>{t.homeHint()}</span>
        <Link to={PATHS.inspiration}>{t.showAll()}</Link>
      </header>
      <Tabs label={t.categories()} items={categoryTabs()} value={category} onChange={setCategory} />
      <Gallery
        filter={{ category }}
        limit={SHOWN}
        onApplied={() => section.current?.closest("[data-attachment-host]")?.scrollTo({ top: 0 })}
      />
    </section>
  );
}
