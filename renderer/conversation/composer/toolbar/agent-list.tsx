import { Fragment, useEffect, useState } from "react";
import { z } from "zod";
import type { AgentRecord } from "../../../../shared/conversation/index.ts";
import { Button, Icon, IconButton, keepFocus, useDropdownItemTooltip } from "../../../ui-kit/index.ts";
import { isTeam, useAgents, useAgentsNamed } from "../../agents/index.ts";
import { expertPath, navigateTo, PATHS, storedState } from "../../base/index.ts";
import { keepInView, menus, useHighlight } from "../../screen-kit/index.ts";
import { buildPickerOptions } from "../menus/agent-options.ts";
import { AgentSummary } from "../menus/agent-row.tsx";
import { SearchedMenu } from "../menus/searched-menu.tsx";
import { t } from "../texts.ts";
import { syncPinnedAgents, togglePin, usePinnedAgents } from "./pinned-agents.ts";
import styles from "./toolbar.module.css";

const MAX_RECENT = 5;
const useRecent = storedState("quorvel-recent-agents", z.array(z.string()), []);

export interface AgentListProps {
  readonly chosen: AgentRecord;
  readonly onChoose: (agentId: string) => void;
}

/** Shows the details of an agent for which its row has no room. */
function AgentTip({ agent, onLeave }: { readonly agent: AgentRecord; readonly onLeave: () => void }) {
  const members = useAgentsNamed(agent.memberIds);
  const show = () => {
    onLeave();
    navigateTo(expertPath(agent.id));
  };
  return (
    <div className={styles.tip}>
      <strong>{agent.displayName}</strong>
      {agent.roleDescription && <p>{agent.roleDescription}</p>}
      {members.length > 0 && <p>{t.members({ names: members.map(({ displayName }) => displayName).join("、") })}</p>}
      <Button variant="link" onClick={show}>
        {t.agentDetails()}
      </Button>
    </div>
  );
}

export function AgentList({ chosen, onChoose }: AgentListProps) {
  const [query, setQuery] = useState("");
  const pinned = usePinnedAgents();
  useEffect(() => void syncPinnedAgents(), []);
  const options = buildPickerOptions(useAgents(), query, { pinned, recent: useRecent() });
  const firstTeam = options.findIndex((agent) => isTeam(agent) && !pinned.includes(agent.id));
  const { index, highlight, keysFor } = useHighlight(options, query);
  const tip = useDropdownItemTooltip();
  const pointed = tip.tooltipState && options[tip.tooltipState.index];
  function choose(id: string) {
    onChoose(id);
    useRecent.setState((recent) => [...new Set([id, ...recent])].slice(0, MAX_RECENT), true);
  }
  return (
    <SearchedMenu
      searchLabel={t.searchAgents()}
      query={query}
      onQueryChange={setQuery}
      onKeyDown={keysFor(({ id }) => choose(id))}
      emptyText={t.noAgents()}
      manageLabel={t.manageExperts()}
      onManage={() => navigateTo(PATHS.experts)}
    >
      {options.map((agent, at) => (
        <Fragment key={agent.id}>
          {at === firstTeam && <div className={menus.heading}>{t.teams()}</div>}
          {/* biome-ignore lint/a11y/noStaticElementInteractions: it only follows the pointer; its buttons do the work */}
          <div
            ref={at === index ? keepInView : undefined}
            className={menus.row}
            data-highlighted={at === index || undefined}
            onMouseMove={() => highlight(at)}
            onMouseEnter={({ currentTarget }) => tip.openTooltipAt(at, currentTarget.getBoundingClientRect())}
            onMouseLeave={tip.scheduleCloseTooltip}
            onMouseDown={keepFocus}
          >
            <button
              type="button"
              className={menus.choice}
              aria-pressed={agent.id === chosen.id}
              onClick={() => choose(agent.id)}
            >
              <AgentSummary agent={agent} hasTip isAmongTeams={firstTeam >= 0 && at >= firstTeam} />
              {agent.id === chosen.id && <Icon name="check" className={menus.tick} />}
            </button>
            <IconButton
              size="sm"
              icon={pinned.includes(agent.id) ? "unpin" : "pin"}
              label={pinned.includes(agent.id) ? t.unpin() : t.pin()}
              aria-pressed={pinned.includes(agent.id)}
              className={menus.pin}
              onClick={() => togglePin(agent.id)}
            />
          </div>
        </Fragment>
      ))}
      {pointed &&
        tip.renderTooltipPortal({ tooltip: <AgentTip agent={pointed} onLeave={tip.resetTooltip} /> }, tip.resetTooltip)}
    </SearchedMenu>
  );
}
