import { type ComponentProps, type MouseEvent, type ReactNode, useEffect } from "react";
import { decodeAddress, isWebAddress, localPathOf, useBasePath } from "../addresses.ts";
import { useHost } from "../host.ts";
import { t } from "../texts.ts";
import styles from "./inline.module.css";
import { InsideLinkContext } from "./text-options.ts";

const TITLE_MAX_LENGTH = 80;

type AnchorProps = ComponentProps<"a"> & { readonly href: string };

function Anchor({ children, ...rest }: AnchorProps) {
  return (
    <a {...rest} className={styles.link}>
      <InsideLinkContext value={true}>{children}</InsideLinkContext>
    </a>
  );
}

/** A link that the page handles itself. */
function OwnLink({ follow, ...rest }: AnchorProps & { readonly follow: (anchor: HTMLElement) => void }) {
  function onClick(event: MouseEvent<HTMLElement>) {
    event.preventDefault();
    follow(event.currentTarget);
  }
  return <Anchor {...rest} onClick={onClick} onAuxClick={(event) => event.preventDefault()} />;
}

export function ExternalLink(props: AnchorProps) {
  const { onOpenExternalLink } = useHost();
  function open(event: MouseEvent<HTMLElement>) {
    const isPlain = event.button < 2 && !(event.ctrlKey || event.metaKey || event.shiftKey || event.altKey);
    if (!onOpenExternalLink || !isPlain || !isWebAddress(props.href) || !URL.canParse(props.href)) return;
    event.preventDefault();
    onOpenExternalLink(props.href, event.currentTarget.textContent.trim().slice(0, TITLE_MAX_LENGTH) || undefined);
  }
  return <Anchor {...props} target="_blank" rel="noopener noreferrer" onClick={open} onAuxClick={open} />;
}

/** Opens a file in the page if it can show files, or else in a code editor. */
export function FileLink({ path, line, children }: { path: string; line?: string; children: ReactNode }) {
  const { openFile, expectFile } = useHost();
  useEffect(() => expectFile?.(path), [expectFile, path]);
  const href = `vscode://file${path.replaceAll("\\", "/").replace(/^\/?/, "/")}${line ? `:${line}` : ""}`;
  return openFile ? (
    <OwnLink href={href} title={path} follow={() => openFile(path)}>
      {children}
    </OwnLink>
  ) : (
    <ExternalLink href={href} title={path}>
      {children}
    </ExternalLink>
  );
}

/**
 * Finds the target in the same message, since ids can occur in several messages. The sanitiser adds a prefix to them.
 */
function scrollToId(from: HTMLElement, id: string) {
  const marked = from.closest("[data-markdown]")?.querySelectorAll("[id]") ?? [];
  [...marked].find((element) => [id, `user-content-${id}`].includes(element.id))?.scrollIntoView({ block: "center" });
}

/** A link in a text. If its address isn't allowed, only its text is shown. */
export function Link({ href = "", ...rest }: ComponentProps<"a">) {
  const { resolveInAppRoute, navigate } = useHost();
  const basePath = useBasePath();
  const route = resolveInAppRoute?.(href);
  if (route && navigate) return <OwnLink {...rest} href={route} follow={() => navigate(route)} />;
  if (href.startsWith("#")) return <OwnLink {...rest} href={href} follow={(from) => scrollToId(from, href.slice(1))} />;
  if (/^(https?:\/\/|mailto:|tel:)/i.test(href)) return <ExternalLink {...rest} href={href} />;
  if (/^workspace:/i.test(href)) {
    return (
      <span className={styles.retired} title={t.retiredLink({ target: decodeAddress(href) })}>
        {rest.children}
      </span>
    );
  }
  const path = localPathOf(href, basePath);
  return path ? <FileLink path={path}>{rest.children}</FileLink> : rest.children;
}
