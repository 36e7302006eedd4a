import type { RootContent } from "hast";
import { type Components, toJsxRuntime } from "hast-util-to-jsx-runtime";
import { memo } from "react";
import { Fragment, jsx, jsxs } from "react/jsx-runtime";

export type Elements = Partial<Components>;

/** `elements` must handle `a` and `img`, since addresses are passed as they were written. */
export const BlockView = memo(({ node, elements }: { readonly node: RootContent; readonly elements: Elements }) =>
  toJsxRuntime(node, { Fragment, jsx, jsxs, components: elements, passNode: true, ignoreInvalidStyle: true }),
);
