/** A menu of pages that are needed only now and then. */
import { type Command, Icon, Menu } from "../../ui-kit/index.ts";
import { offers } from "../backend-access/index.ts";
import { navigateTo, PATHS, usePath } from "../base/index.ts";
import styles from "./sidebar.module.css";
import { t } from "./texts.ts";

const PAGES: readonly (Omit<Command<unknown>, "run"> & { readonly path: string })[] = [
  { id: "go.experts", label: t.experts, icon: "users", path: PATHS.experts },
  { id: "go.extensions", label: t.extensions, icon: "skill", path: PATHS.extension },
  { id: "go.sites", label: t.sites, icon: "globe", path: PATHS.sites },
  {
    id: "go.channels",
    label: t.channels,
    icon: "phone",
    path: PATHS.channels,
    hidden: () => !offers("messagingChannels"),
  },
  {
    id: "go.cloudDocuments",
    label: t.cloudDocuments,
    icon: "cloud",
    path: PATHS.cloudDocuments,
    hidden: () => !offers("cloudDocuments"),
  },
];

const ITEMS = PAGES.map(({ path, ...page }): Command<unknown> => ({ ...page, run: () => navigateTo(path) }));

export function MorePages() {
  const isHere = usePath((path) => PAGES.some((page) => path.startsWith(page.path)));
  const trigger = (
    <button type="button" aria-label={t.morePages()} aria-current={isHere ? "page" : undefined} className={styles.item}>
      <Icon name="more" size={18} />
      <span className={styles.label}>{t.morePages()}</span>
      <Icon name="chevronRight" size={14} className={styles.wide} />
    </button>
  );
  return <Menu items={ITEMS} side="right" trigger={trigger} />;
}
