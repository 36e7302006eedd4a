/** The browser's parser goes over all open elements again for each that stands within them, in the page's own time. */
const MAX_OPEN = 2000;

/** The parser closes these by itself, or they hold nothing. */
const SELF_CLOSED = new Set(
  `area base br col embed hr img input link meta source track wbr
   html head body p li dt dd tr td th thead tbody tfoot colgroup option optgroup rp rt`.split(/\s+/),
);

export function isNestedEndlessly(html: string): boolean {
  let open = 0;
  for (const [, isEnd, tag = ""] of html.matchAll(/<(\/?)([a-z][a-z\d-]*)/gi)) {
    if (SELF_CLOSED.has(tag.toLowerCase())) continue;
    open = isEnd ? Math.max(0, open - 1) : open + 1;
    if (open > MAX_OPEN) return true;
  }
  return false;
}
