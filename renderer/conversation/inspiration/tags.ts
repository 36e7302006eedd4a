import { INSPIRATION_CATEGORIES } from "../../../shared/conversation/index.ts";

/** The one of its tags that says for which occasion it is. */
export function categoryOf(tags: readonly string[]): string | undefined {
  return INSPIRATION_CATEGORIES.find((category) => tags.includes(category));
}
