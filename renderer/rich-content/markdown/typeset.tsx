/** Renders formulas. This module is loaded with the first one. */
import katex from "katex";
import "katex/dist/katex.min.css";
import { useLayoutEffect, useRef } from "react";

export default function Typeset({ tex, display }: { readonly tex: string; readonly display: boolean }) {
  const element = useRef<HTMLSpanElement>(null);
  useLayoutEffect(() => {
    if (!element.current) return;
    katex.render(tex, element.current, {
      displayMode: display,
      throwOnError: false,
      errorColor: "inherit",
      strict: "ignore",
      maxSize: 20,
    });
  }, [tex, display]);
  return <span ref={element} />;
}
