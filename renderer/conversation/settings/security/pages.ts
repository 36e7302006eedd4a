import { clamp } from "../../../../shared/index.ts";

/**
 * An entry of a pager: the number of a page, or "gap" for pages that are left out between the ends and those around the
 * current one.
 */
type PaginationItem = number | "gap";

export function paginationItems(page: number, totalPages: number): PaginationItem[] {
  const shown = [1, page - 1, page, page + 1, totalPages].filter((one) => one >= 1 && one <= totalPages);
  const numbers = [...new Set(shown)].sort((one, other) => one - other);
  return numbers.flatMap((one, at): PaginationItem[] => {
    const before = numbers[at - 1] ?? 0;
    if (one - before === 2) return [one - 1, one];
    return one - before > 2 ? ["gap", one] : [one];
  });
}

export interface Pages {
  readonly page: number;
  readonly totalPages: number;
  readonly paginationItems: readonly PaginationItem[];
  readonly showPagination: boolean;
}

/** The state of the pager. If the wanted page no longer exists, the last page takes its place. */
export function pagesOf(count: number, perPage: number, wanted: number): Pages {
  const totalPages = Math.max(1, Math.ceil(count / perPage));
  const page = clamp(wanted, 1, totalPages);
  return { page, totalPages, paginationItems: paginationItems(page, totalPages), showPagination: totalPages > 1 };
}
