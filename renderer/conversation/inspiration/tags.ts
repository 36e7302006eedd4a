import { INSPIRATION_CATEGORIES } from "../../../shared/conversation/index.ts";

/** The tag that names a template's category. */
export function categoryOf(tags: readonly string[]): string | undefined {
  return INSPIRATION_CATEGORIES.find((category) => tags.includes(category));
}
