import { clamp } from "../../../../shared/index.ts";

/** The numbers of a pager: both ends and what is around the current page; "gap" stands for those between. */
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

/** A page that is gone gives way to the last one. */
export function pagesOf(count: number, perPage: number, wanted: number): Pages {
  const totalPages = Math.max(1, Math.ceil(count / perPage));
  const page = clamp(wanted, 1, totalPages);
  return { page, totalPages, paginationItems: paginationItems(page, totalPages), showPagination: totalPages > 1 };
}
