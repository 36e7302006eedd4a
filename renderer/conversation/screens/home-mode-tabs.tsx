import { SegmentedControl } from "../../ui-kit/index.ts";
import { t } from "./texts.ts";

/** The built-in agent for code. Its id says nothing about the model that it uses. */
const CODING_AGENT_ID = "gemini";

const HOME_MODES = ["office", "coding"] as const;
type HomeMode = (typeof HOME_MODES)[number];

/** The agent that answers in a mode. Undefined if that is the usual one. */
export function agentOfMode(mode: HomeMode): string | undefined {
  return mode === "coding" ? CODING_AGENT_ID : undefined;
}

export function modeOf(agentId: string | undefined): HomeMode {
  return agentId === CODING_AGENT_ID ? "coding" : "office";
}

interface HomeModeTabsProps {
  readonly value: HomeMode;
  readonly onChange: (mode: HomeMode) => void;
  /**
   * Is called when the current mode is selected again, for instance to return to its agent after another one was
   * chosen.
   */
  readonly onReselect: () => void;
  readonly hideCoding?: boolean;
}

export function HomeModeTabs({ value, onChange, onReselect, hideCoding = false }: HomeModeTabsProps) {
  const modes = HOME_MODES.filter((mode) => !hideCoding || mode !== "coding");
  return (
    <SegmentedControl
      label={t.modes()}
      itemWidth={72}
      items={modes.map((mode) => ({ value: mode, label: t[mode]() }))}
      value={value}
      onChange={(mode) => (mode === value ? onReselect() : onChange(mode))}
    />
  );
}
