import { useSearchParams } from "react-router";
import { isOneOf } from "../../../shared/index.ts";
import { Icon, type IconName } from "../../ui-kit/index.ts";
import { useOffers } from "../backend-access/index.ts";
import { ListScreen } from "../screen-kit/index.ts";
import { ConnectorsPanel, useConnectors } from "./connectors/index.ts";
import styles from "./extensions.module.css";
import { SkillDetailScreen, SkillsPanel } from "./skills/index.ts";
import { TeamResourcesPanel } from "./team/team-panel.tsx";
import { t } from "./texts.ts";

const TAB_IDS = ["skills", "connectors", "team"] as const;
type TabId = (typeof TAB_IDS)[number];

/** The screen for everything that extends agents. Its address says which tab or skill is open. */
export function ExtensionScreen() {
  const [search, setSearch] = useSearchParams();
  const wanted = search.get("tab");
  const hasTeam = useOffers("teamResources");
  const tab = isOneOf(wanted, TAB_IDS) && (hasTeam || wanted !== "team") ? wanted : "skills";
  const skill = search.get("skill");
  const hasBroken = useConnectors(({ connectors }) =>
    connectors.some(({ enabled, status }) => enabled && status === "connection_failed"),
  );
  if (tab === "skills" && skill) return <SkillDetailScreen key={skill} name={skill} />;
  const tabs: readonly ExtensionTab<TabId>[] = [
    { id: "skills", icon: "skill", label: t.skills() },
    { id: "connectors", icon: "plug", label: t.connectors() },
    ...(hasTeam ? [{ id: "team", icon: "users", label: t.team() } as const] : []),
  ];
  return (
    <ListScreen title={t.title()} description={t.description()} isWide>
      <ExtensionPageHeader
        tabs={tabs}
        activeTabId={tab}
        badgedTabId={hasBroken ? "connectors" : undefined}
        onTabChange={(id) => setSearch({ tab: id }, { replace: true })}
      />
      {tab === "skills" && <SkillsPanel />}
      {tab === "connectors" && <ConnectorsPanel />}
      {tab === "team" && <TeamResourcesPanel />}
    </ListScreen>
  );
}

interface ExtensionTab<Id extends string> {
  readonly id: Id;
  readonly icon: IconName;
  readonly label: string;
}

interface ExtensionPageHeaderProps<Id extends string> {
  readonly tabs: readonly ExtensionTab<Id>[];
  readonly activeTabId: Id;
  readonly onTabChange: (id: Id) => void;
  /** The id of the tab that has a red dot. */
  readonly badgedTabId?: Id | undefined;
}

function ExtensionPageHeader<Id extends string>(props: ExtensionPageHeaderProps<Id>) {
  const { tabs, activeTabId, onTabChange, badgedTabId } = props;
  return (
    <nav aria-label={t.title()} className={styles.tabs}>
      {tabs.map(({ id, icon, label }) => (
        <button
          key={id}
          type="button"
          aria-current={id === activeTabId ? "page" : undefined}
          className={styles.tab}
          onClick={() => onTabChange(id)}
        >
          <Icon name={icon} size={20} />
          {label}
          {id === badgedTabId && <span role="img" aria-label={t.needsLook()} className={styles.dot} />}
        </button>
      ))}
    </nav>
  );
}
