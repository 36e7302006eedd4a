import type { ReactNode } from "react";
import { Icon } from "../../../../ui-kit/index.ts";

const LINK_OR_BREAK = /\[([^\]]*)\]\(([^)\s]*)\)|<br\s*\/?>/gi;

function isWebPage(address: string): boolean {
  return URL.canParse(address) && /^https?:$/.test(new URL(address).protocol);
}

/**
 * Renders `[label](address)` as a link and `<br>` as a line break. Links that don't lead to a web page stay as text.
 */
export function renderHintText(text: string): ReactNode[] {
  const pieces: ReactNode[] = [];
  let end = 0;
  for (const match of text.matchAll(LINK_OR_BREAK)) {
    const [whole, label, address = ""] = match;
    if (label !== undefined && !isWebPage(address)) continue;
    pieces.push(text.slice(end, match.index));
    end = match.index + whole.length;
    pieces.push(
      label === undefined ? (
        <br key={end} />
      ) : (
        <a key={end} href={address} target="_blank" rel="noopener noreferrer">
          {label}
          <Icon name="externalLink" size={12} />
        </a>
      ),
    );
  }
  return [...pieces, text.slice(end)].filter((piece) => piece !== "");
}
