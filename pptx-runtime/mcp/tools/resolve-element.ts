import type { ElementState, SlideState } from "../../workspace/index.ts";

/** An element's own id wins over another's alias. Nothing unless the id names exactly one. */
export function resolveElement(
  { elements }: Pick<SlideState, "elements">,
  elementId: string,
): ElementState | undefined {
  const exact = elements.filter(({ id }) => id === elementId);
  const named = exact.length > 0 ? exact : elements.filter(({ aliases }) => aliases.includes(elementId));
  return named.length === 1 ? named[0] : undefined;
}
