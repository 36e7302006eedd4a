import { Button, IconButton } from "../../../ui-kit/index.ts";
import type { Pages } from "./pages.ts";
import styles from "./security.module.css";
import { t } from "./texts.ts";

interface PagerProps {
  readonly pages: Pages;
  readonly disabled?: boolean;
  readonly onChange: (page: number) => void;
}

export function Pager({ pages, disabled = false, onChange }: PagerProps) {
  const { page, totalPages, paginationItems, showPagination } = pages;
  if (!showPagination) return null;
  return (
    <nav aria-label={t.pages()} className={styles.pager}>
      <IconButton
        icon="chevronLeft"
        size="sm"
        label={t.previous()}
        disabled={disabled || page === 1}
        onClick={() => onChange(page - 1)}
      />
      {paginationItems.map((item, at) =>
        item === "gap" ? (
          // biome-ignore lint/suspicious/noArrayIndexKey: a gap is told apart by its place alone
          <span key={`gap-${at}`}>…</span>
        ) : (
          <Button
            key={item}
            variant="ghost"
            aria-label={t.page({ page: item })}
            aria-current={item === page ? "page" : undefined}
            disabled={disabled}
            onClick={() => onChange(item)}
          >
            {item}
          </Button>
        ),
      )}
      <IconButton
        icon="chevronRight"
        size="sm"
        label={t.next()}
        disabled={disabled || page === totalPages}
        onClick={() => onChange(page + 1)}
      />
    </nav>
  );
}
