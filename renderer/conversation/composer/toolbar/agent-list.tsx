import { Fragment, type KeyboardEvent, useState } from "react";
import { z } from "zod";
import type { AgentRecord } from "../../../../shared/conversation/index.ts";
import { Icon, IconButton, isComposing, keepFocus, TextInput } from "../../../ui-kit/index.ts";
import { isTeam, useAgents } from "../../agents/index.ts";
import { navigateTo, PATHS } from "../../navigation.ts";
import { storedState } from "../../stored-state.ts";
import { buildPickerOptions } from "../menus/agent-options.ts";
import { AgentSummary } from "../menus/agent-row.tsx";
import menus from "../menus/menus.module.css";
import { keepInView, useHighlight } from "../menus/use-highlight.ts";
import { t } from "../texts.ts";

const RECENT_LIMIT = 5;
const usePinned = storedState("quorvel-pinned-agents", z.array(z.string()), []);
const useRecent = storedState("quorvel-recent-agents", z.array(z.string()), []);

export interface AgentListProps {
  readonly chosen: AgentRecord;
  readonly onChoose: (agentId: string) => void;
}

export function AgentList({ chosen, onChoose }: AgentListProps) {
  const [query, setQuery] = useState("");
  const pinned = usePinned();
  const options = buildPickerOptions(useAgents(), query, { pinned, recent: useRecent() });
  const firstTeam = options.findIndex((agent) => isTeam(agent) && !pinned.includes(agent.id));
  const { index, highlight, move } = useHighlight(options.length, query);
  function choose(id: string) {
    onChoose(id);
    useRecent.setState((recent) => [...new Set([id, ...recent])].slice(0, RECENT_LIMIT), true);
  }
  function togglePin(id: string) {
    usePinned.setState(pinned.includes(id) ? pinned.filter((other) => other !== id) : [id, ...pinned], true);
  }
  function onKeyDown(event: KeyboardEvent) {
    if (isComposing(event.nativeEvent)) return;
    const picked = event.key === "Enter" && options[index];
    if (picked) choose(picked.id);
    if (picked || move(event.key)) event.preventDefault();
  }
  return (
    <>
      <TextInput
        icon="search"
        label={t.searchAgents()}
        placeholder={t.searchAgents()}
        value={query}
        onValueChange={setQuery}
        onKeyDown={onKeyDown}
      />
      <div className={menus.options}>
        {options.map((agent, at) => (
          <Fragment key={agent.id}>
            {at === firstTeam && <div className={menus.heading}>{t.teams()}</div>}
            {/* biome-ignore lint/a11y/noStaticElementInteractions: it only follows the pointer; its buttons do the work */}
            <div
              ref={at === index ? keepInView : undefined}
              className={menus.row}
              data-highlighted={at === index || undefined}
              onMouseMove={() => highlight(at)}
              onMouseDown={keepFocus}
            >
              <button
                type="button"
                className={menus.choice}
                aria-pressed={agent.id === chosen.id}
                onClick={() => choose(agent.id)}
              >
                <AgentSummary agent={agent} isAmongTeams={firstTeam >= 0 && at >= firstTeam} />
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
        {options.length === 0 && <div className={`${menus.row} ${menus.remark}`}>{t.noAgents()}</div>}
      </div>
      <hr className={menus.separator} />
      <button type="button" className={menus.row} onClick={() => navigateTo(PATHS.experts)}>
        <Icon name="settings" size={18} />
        {t.manageExperts()}
      </button>
    </>
  );
}
