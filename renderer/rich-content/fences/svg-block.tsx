import { useMemo } from "react";
import box from "../box.module.css";
import { CodeBlockWithCopy } from "../markdown/code-block.tsx";
import { t } from "../texts.ts";
import { buildSvgFrameDocument, parseSvgMarkup, type Size, svgFrameSize } from "./svg-frame.ts";

/**
 * Shows an SVG, which shrinks with its column. It ignores clicks, since a link in the picture could load another page
 * into the frame.
 */
export function SvgFrame({ svg, size, title }: { readonly svg: string; readonly size: Size; readonly title: string }) {
  return (
    <iframe
      className={box.frame}
      style={{
        maxWidth: size.width,
        height: "auto",
        aspectRatio: size.width / size.height,
        margin: "auto",
        pointerEvents: "none",
      }}
      srcDoc={buildSvgFrameDocument(svg)}
      title={title}
      sandbox=""
      referrerPolicy="no-referrer"
      tabIndex={-1}
    />
  );
}

export function SvgBlock({ source }: { readonly source: string }) {
  const root = useMemo(() => parseSvgMarkup(source), [source]);
  if (!root) return <CodeBlockWithCopy source={source} language="svg" />;
  const size = svgFrameSize(root);
  return (
    <div className={box.box} style={{ width: size.width, background: "var(--ui-paper)" }} data-svg-block="true">
      <SvgFrame svg={source} size={size} title={t.svgPreview()} />
    </div>
  );
}
