import type { Site } from "../../../shared/conversation/index.ts";
import { Button, type Command, IconButton, Menu, type MenuEntry } from "../../ui-kit/index.ts";
import {
  changeSite,
  changeSiteByChat,
  copySiteHtml,
  copySiteLink,
  deleteSites,
  openSiteExternally,
  openSiteFolder,
  renameSite,
} from "./actions.tsx";
import styles from "./sites.module.css";
import { t } from "./texts.ts";

type SiteCommand = "external" | "change" | "link" | "html" | "folder" | "favorite" | "rename" | "delete";

/** The actions on a site. `omitted` names those that have their own buttons beside the menu. */
export function siteCommands(
  site: Site,
  omitted: readonly SiteCommand[] = [],
  revision?: number,
): MenuEntry<unknown>[] {
  const reference = { appId: site.id, revision };
  const command = (id: SiteCommand, rest: Omit<Command<unknown>, "id">): Command<unknown> => ({
    id: `site.${id}`,
    hidden: () => omitted.includes(id),
    ...rest,
  });
  return [
    command("external", { label: t.openExternal, icon: "externalLink", run: () => openSiteExternally(reference) }),
    command("change", { label: t.change, icon: "chat", run: () => changeSiteByChat(site) }),
    "separator",
    command("link", { label: t.copyLink, icon: "link", run: () => copySiteLink(reference) }),
    command("html", { label: t.copyHtml, icon: "fileCode", run: () => copySiteHtml(reference) }),
    command("folder", { label: t.openFolder, icon: "open", run: () => openSiteFolder(reference) }),
    "separator",
    command("favorite", {
      label: site.favorite ? t.unfavorite : t.favorite,
      icon: "star",
      run: () => changeSite(site.id, { favorite: !site.favorite }),
    }),
    command("rename", { label: t.rename, icon: "edit", run: () => renameSite(site) }),
    command("delete", { label: t.delete, icon: "delete", danger: true, run: () => deleteSites([site]) }),
  ];
}

interface SiteMoreMenuProps {
  readonly site: Site;
  readonly variant?: "icon" | "text";
  readonly omitted?: readonly SiteCommand[];
  /** The revision that the card shows, if it isn't the newest. */
  readonly revision?: number;
}

export function SiteMoreMenu({ site, variant = "icon", omitted, revision }: SiteMoreMenuProps) {
  const trigger =
    variant === "icon" ? (
      <IconButton icon="more" size="sm" label={t.moreActions()} />
    ) : (
      <Button variant="link" aria-label={t.moreActions()}>
        {t.more()}
      </Button>
    );
  return (
    <Menu align="end" className={styles.menu} trigger={trigger} items={() => siteCommands(site, omitted, revision)} />
  );
}
