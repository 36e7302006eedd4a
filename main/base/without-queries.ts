/** A text fit for the log: every address in it loses its query and fragment, which may hold a ticket or a login code. */
export function withoutQueries(text: string): string {
  return text.replace(/[^\s"]+/g, (word) => {
    const start = word.search(/[?#]/);
    const isAddress = start >= 0 && (word.lastIndexOf("/", start) >= 0 || word.includes("=", start));
    // A stack names a position behind the address.
    return isAddress ? word.slice(0, start) + (/:\d+:\d+\)?$/.exec(word)?.[0] ?? "") : word;
  });
}
