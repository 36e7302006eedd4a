import { type ComponentProps, useImperativeHandle, useLayoutEffect, useRef } from "react";
import { routePath } from "../../shared/conversation/index.ts";
import { isRecord } from "../../shared/index.ts";

interface ScriptFrameProps extends Pick<ComponentProps<"iframe">, "className" | "style" | "ref"> {
  readonly html: string;
  /** Completes the HTML each time that it is loaded, which the page can also do by itself. */
  readonly complete?: (html: string) => string | Promise<string>;
  readonly title: string;
}

/**
 * Foreign HTML whose scripts run, without an origin, and reach nothing but what it holds. As `srcdoc` it would inherit the page's policy, which lets none
 * run; so the frame loads an empty document, and that asks for the text.
 */
export function ScriptFrame({ html, complete, title, ref, ...look }: ScriptFrameProps) {
  const frame = useRef<HTMLIFrameElement>(null);
  useImperativeHandle<HTMLIFrameElement | null, HTMLIFrameElement | null>(ref, () => frame.current);
  useLayoutEffect(() => {
    async function answer({ source, data }: MessageEvent) {
      const inner = frame.current?.contentWindow;
      if (source !== inner || !isRecord(data) || !data.wantsHtml) return;
      inner?.postMessage({ html: complete ? await complete(html) : html }, "*");
    }
    addEventListener("message", answer);
    return () => removeEventListener("message", answer);
  }, [html, complete]);
  return (
    <iframe
      // A new frame, since a new text in the old one would be a step in the window's history.
      key={html}
      ref={frame}
      title={title}
      src={routePath("scriptFrame")}
      sandbox="allow-scripts"
      referrerPolicy="no-referrer"
      {...look}
    />
  );
}
