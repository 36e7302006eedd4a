import { useEffect } from "react";
import { CommandProvider, chooseTheme, Icon, Menu, type MenuItems, THEMES } from "../../ui-kit/index.ts";
import { BUILD_VERSION } from "../diagnostics/index.ts";
import { navigateTo, PATHS } from "../navigation.ts";
import { reportErrorToast } from "../notices/index.ts";
import { logoutAndRedirect, useUser } from "../session/index.ts";
import { FONT_SCALE_MENU, loadDesktopSettings, SYSTEM_MENU, useDesktopSettings } from "./desktop-settings.ts";
import styles from "./sidebar.module.css";
import { t } from "./texts.ts";

const ITEMS: MenuItems<ReturnType<typeof useDesktopSettings.getState>> = [
  { kind: "heading", label: `Lumaro ${BUILD_VERSION}` },
  {
    kind: "submenu",
    label: t.theme,
    icon: "palette",
    items: THEMES.map((theme) => ({
      id: `settings.theme.${theme}`,
      label: t[theme],
      checked: () => document.documentElement.dataset.uiTheme === theme,
      run: () => chooseTheme(theme),
    })),
  },
  FONT_SCALE_MENU,
  SYSTEM_MENU,
  { id: "go.models", label: t.manageModels, icon: "model", run: () => navigateTo(PATHS.models) },
  "separator",
  { id: "go.archive", label: t.archive, icon: "archive", run: () => navigateTo(PATHS.archive) },
  { id: "go.trash", label: t.trash, icon: "delete", run: () => navigateTo(PATHS.trash) },
  "separator",
  { id: "session.logOut", label: t.logOut, icon: "signOut", run: logoutAndRedirect },
];

export function UserMenu() {
  const name = useUser(({ userName, userId }) => userName || userId);
  useEffect(loadDesktopSettings, []);
  const trigger = (
    <button type="button" aria-label={`${t.userMenu()}：${name}`} className={styles.user} onFocus={loadDesktopSettings}>
      <span className={styles.avatar} data-initial={[...name][0]?.toUpperCase()} />
      <span className={styles.label}>{name}</span>
      <Icon name="settings" className={styles.wide} />
    </button>
  );
  return (
    <CommandProvider source={useDesktopSettings} onError={reportErrorToast}>
      <Menu items={ITEMS} side="top" trigger={trigger} className={styles.userMenu} />
    </CommandProvider>
  );
}
