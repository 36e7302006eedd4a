import { useRef } from "react";
import { Link } from "react-router";
import type { ProductType } from "../../../shared/conversation/index.ts";
import { PATHS } from "../base/index.ts";
import { Gallery } from "./gallery.tsx";
import styles from "./inspiration.module.css";
import { t } from "./texts.ts";

const SHOWN = 8;

export interface HomeCasesProps {
  /** Shows only templates for this kind of result. */
  readonly productType?: ProductType | undefined;
}

export function HomeCases({ productType }: HomeCasesProps) {
  const section = useRef<HTMLElement>(null);
  return (
    <section ref={section} aria-label={t.title()} className={styles.home}>
      <header>
        <h2>{t.title()}</h2>
        <span>{t.homeHint()}</span>
        <Link to={PATHS.inspiration}>{t.showAll()}</Link>
      </header>
      <Gallery
        filter={{ productType: productType ?? "" }}
        limit={SHOWN}
        onApplied={() => section.current?.closest("[data-attachment-host]")?.scrollTo({ top: 0 })}
      />
    </section>
  );
}
