import { type ComponentProps, useImperativeHandle, useLayoutEffect, useRef } from "react";
import { routePath } from "../../shared/conversation/index.ts";
import { isRecord } from "../../shared/index.ts";

interface ScriptFrameProps extends Pick<ComponentProps<"iframe">, "className" | "style" | "ref"> {
  readonly html: string;
  /** Changes the HTML each time before it is loaded. The page can also reload itself. */
  readonly complete?: (html: string) => string | Promise<string>;
  readonly title: string;
  /** Called when the HTML itself has been rendered, and not only the empty document. */
  readonly onLoaded?: () => void;
}

/**
 * Shows foreign HTML. Its scripts run without an origin, and can't load anything from outside. With `srcdoc`, the
 * page's security policy would also apply to it and forbid all scripts. So the frame loads an empty document, which
 * then requests the HTML.
 */
export function ScriptFrame({ html, complete, title, onLoaded, ref, ...look }: ScriptFrameProps) {
  const frame = useRef<HTMLIFrameElement>(null);
  const isFilled = useRef(false);
  useImperativeHandle<HTMLIFrameElement | null, HTMLIFrameElement | null>(ref, () => frame.current);
  useLayoutEffect(() => {
    async function answer({ source, data }: MessageEvent) {
      const inner = frame.current?.contentWindow;
      if (source !== inner || !isRecord(data) || !data.wantsHtml) return;
      const whole = complete ? await complete(html) : html;
      isFilled.current = true;
      inner?.postMessage({ html: whole }, "*");
    }
    addEventListener("message", answer);
    return () => removeEventListener("message", answer);
  }, [html, complete]);
  return (
    <iframe
      // The key creates a new frame for each HTML. Changing the content of an existing one would add an entry to the
      // history.
      key={html}
      ref={frame}
      title={title}
      src={routePath("scriptFrame")}
      onLoad={() => isFilled.current && onLoaded?.()}
      sandbox="allow-scripts"
      referrerPolicy="no-referrer"
      {...look}
    />
  );
}

/** Renders HTML in an invisible frame until it posts a message with a `drawnPage`. Undefined after a timeout. */
export function askPage(
  html: string,
  { width, height }: { readonly width: number; readonly height: number },
  longestMs: number,
): Promise<unknown> {
  const frame = document.createElement("iframe");
  frame.sandbox.add("allow-scripts");
  frame.referrerPolicy = "no-referrer";
  frame.src = routePath("scriptFrame");
  frame.inert = true;
  // Browsers don't render frames outside the window, so this one is behind the page.
  frame.style.cssText = `position:fixed;inset:0 auto auto 0;z-index:-1;width:${width}px;height:${height}px;border:0;opacity:0`;
  return new Promise((resolve) => {
    const end = (answer?: unknown) => {
      clearTimeout(limit);
      removeEventListener("message", hear);
      frame.remove();
      resolve(answer);
    };
    const limit = setTimeout(end, longestMs);
    function hear({ source, data }: MessageEvent) {
      if (source !== frame.contentWindow || !isRecord(data)) return;
      if (data.wantsHtml) frame.contentWindow?.postMessage({ html }, "*");
      else if ("drawnPage" in data) end(data.drawnPage);
    }
    addEventListener("message", hear);
    document.body.append(frame);
  });
}
