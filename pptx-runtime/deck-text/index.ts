/**
 * Converts a presentation to text for a model: the visible content of its pages, in the order in which people read it.
 */
export { deckText } from "./deck-text.ts";
export { inReadingOrder } from "./reading-order.ts";
