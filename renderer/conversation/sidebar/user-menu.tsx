import { Icon, Menu, type MenuItems } from "../../ui-kit/index.ts";
import { offers } from "../backend-access/index.ts";
import { navigateTo, PATHS } from "../base/index.ts";
import { BUILD_VERSION } from "../diagnostics/index.ts";
import { logoutAndRedirect, useUser } from "../session/index.ts";
import { openSettings } from "../settings/index.ts";
import { avatarColors } from "./avatar-colors.ts";
import { collectDiagnostics, reportProblem } from "./problem-feedback/index.ts";
import { SHELVES } from "./shelves.ts";
import styles from "./sidebar.module.css";
import { t } from "./texts.ts";

const ITEMS: MenuItems<unknown> = [
  { kind: "heading", label: `Lumaro ${BUILD_VERSION}` },
  { id: "settings.open", label: t.settings, icon: "settings", run: () => openSettings() },
  { id: "go.models", label: t.manageModels, icon: "model", run: () => navigateTo(PATHS.models) },
  "separator",
  ...SHELVES,
  {
    id: "go.wishes",
    label: t.wishes,
    icon: "heart",
    hidden: () => !offers("wishWall"),
    run: () => navigateTo(PATHS.wishes),
  },
  {
    id: "problem.report",
    label: t.reportProblem,
    icon: "chat",
    hidden: () => !offers("problemFeedback"),
    run: reportProblem,
  },
  { id: "problem.collect", label: t.collectDiagnostics, icon: "fileText", run: collectDiagnostics },
  "separator",
  {
    id: "session.logOut",
    label: t.logOut,
    icon: "signOut",
    // Without accounts, logging out has no effect: the next start signs the person in again.
    hidden: () => !offers("cloudAccount"),
    run: logoutAndRedirect,
  },
];

export function UserMenu() {
  const name = useUser(({ userName, userId }) => userName || userId);
  const trigger = (
    <button type="button" aria-label={`${t.userMenu()}：${name}`} className={styles.user}>
      <span className={styles.avatar} data-initial={[...name][0]?.toUpperCase()} style={avatarColors(name)} />
      <span className={styles.label}>{name}</span>
      <Icon name="settings" className={styles.wide} />
    </button>
  );
  return <Menu items={ITEMS} side="top" trigger={trigger} className={styles.userMenu} />;
}
