const RETIRED_LINK = /^\/api\/workspace\/(?:download|file\/raw)\?(.*)$/s;

/**
 * Whether a link leads to a workspace of an earlier version, which no longer exists. Old threads still show such files
 * by name.
 */
export function isRetiredLink(url: string): boolean {
  return RETIRED_LINK.test(url);
}

export function parseWorkspaceFileLink(url: string): string | undefined {
  return new URLSearchParams(RETIRED_LINK.exec(url)?.[1]).get("path") ?? undefined;
}
