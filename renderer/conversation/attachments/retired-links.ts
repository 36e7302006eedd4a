const RETIRED_LINK = /^\/api\/workspace\/(?:download|file\/raw)\?(.*)$/s;

/** Old threads may hold files of a workspace that is no more. Their links still name them, but lead nowhere. */
export function isRetiredLink(url: string): boolean {
  return RETIRED_LINK.test(url);
}

export function parseWorkspaceFileLink(url: string): string | undefined {
  return new URLSearchParams(RETIRED_LINK.exec(url)?.[1]).get("path") ?? undefined;
}
