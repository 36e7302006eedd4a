export function classNames(...names: readonly (string | false | null | undefined)[]): string {
  return names.filter(Boolean).join(" ");
}

/** The properties that every widget passes to its outermost element. */
export interface Styled {
  readonly className?: string;
  readonly "data-testid"?: string;
}
