import { type KeyboardEvent, useState } from "react";
import { z } from "zod";
import type { AgentConfig } from "../../../../shared/conversation/index.ts";
import { Button, Icon, IconButton, isComposing, keepFocus, Popover, TextInput } from "../../../ui-kit/index.ts";
import { useAgents } from "../../agents/index.ts";
import { storedState } from "../../stored-state.ts";
import { buildPickerOptions } from "../menus/agent-options.ts";
import { AgentFace, MentionAvatar } from "../menus/agent-row.tsx";
import menus from "../menus/menus.module.css";
import { useHighlight } from "../menus/use-highlight.ts";
import { t } from "../texts.ts";
import styles from "./toolbar.module.css";

const RECENT_LIMIT = 5;
const usePinned = storedState("quorvel-pinned-agents", z.array(z.string()), []);
const useRecent = storedState("quorvel-recent-agents", z.array(z.string()), []);

interface AgentPickerProps {
  readonly chosen: AgentConfig;
  readonly onChoose: (agentId: string) => void;
}

function AgentList({ chosen, onChoose }: AgentPickerProps) {
  const [query, setQuery] = useState("");
  const pinned = usePinned();
  const options = buildPickerOptions(useAgents(), query, { pinned, recent: useRecent() });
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
      {options.map((agent, at) => (
        // biome-ignore lint/a11y/noStaticElementInteractions: it only follows the pointer; its buttons do the work
        <div
          key={agent.id}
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
            <AgentFace agent={agent} />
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
      ))}
      {options.length === 0 && <div className={`${menus.row} ${menus.remark}`}>{t.noAgents()}</div>}
    </>
  );
}

export function AgentPicker({ chosen, onChoose }: AgentPickerProps) {
  const trigger = (
    <Button variant="ghost" className={styles.switcher} aria-label={t.agent({ name: chosen.displayName })}>
      <MentionAvatar agent={chosen} />
      <span className={styles.agentName}>{chosen.displayName}</span>
      <Icon name="chevronDown" size={12} />
    </Button>
  );
  return (
    <Popover label={t.agents()} trigger={trigger} side="top" className={menus.picker}>
      {(close) => (
        <AgentList
          chosen={chosen}
          onChoose={(id) => {
            close();
            onChoose(id);
          }}
        />
      )}
    </Popover>
  );
}
