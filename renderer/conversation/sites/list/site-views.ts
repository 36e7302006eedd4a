import { isOneOf } from "../../../../shared/index.ts";

export const SITE_VIEWS = ["card", "tile", "list"] as const;
export type SiteView = (typeof SITE_VIEWS)[number];

export function siteViewOf(named: string | null): SiteView {
  return isOneOf(named, SITE_VIEWS) ? named : "card";
}
