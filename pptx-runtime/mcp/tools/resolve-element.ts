import type { ElementState, SlideState } from "../../workspace/index.ts";

/**
 * Finds an element by its id. An exact id has priority over the aliases of other elements. Undefined if the id isn't
 * unique.
 */
export function resolveElement(
  { elements }: Pick<SlideState, "elements">,
  elementId: string,
): ElementState | undefined {
  const exact = elements.filter(({ id }) => id === elementId);
  const named = exact.length > 0 ? exact : elements.filter(({ aliases }) => aliases.includes(elementId));
  return named.length === 1 ? named[0] : undefined;
}
