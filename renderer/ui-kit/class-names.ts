export function classNames(...names: readonly (string | false | null | undefined)[]): string {
  return names.filter(Boolean).join(" ");
}

/** What every widget hands to its outermost element. */
export interface Styled {
  readonly className?: string;
  readonly "data-testid"?: string;
}
