import { createElement, Fragment, type ReactNode } from "react";

/** Draws a fixed layout, whose entries have no identity but their place. */
export function inOrder(nodes: readonly ReactNode[]): ReactNode {
  return createElement(Fragment, null, ...nodes);
}
