import { createElement, Fragment, type ReactNode } from "react";

/** Renders a fixed list, whose entries are only identified by their positions. */
export function inOrder(nodes: readonly ReactNode[]): ReactNode {
  return createElement(Fragment, null, ...nodes);
}
