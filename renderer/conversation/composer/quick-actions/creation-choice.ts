/** The options that the person has chosen for a poster or a piece of music. They are sent as a line of the message. */
import { create } from "zustand";
import { type QuickAction, quickActionIn } from "../../../../shared/conversation/index.ts";
import { inLanguage } from "../../../ui-kit/index.ts";
import { OPTION_TABLES, type OptionKind } from "./creation-options.ts";

export type CreationAction = Extract<QuickAction, "创意海报" | "音乐生成">;

export const OPTIONS_OF: Readonly<Record<CreationAction, readonly OptionKind[]>> = {
  创意海报: ["posterStyle", "posterRatio"],
  音乐生成: ["musicStyle", "musicTimbre"],
};

export interface CreationChoice extends Partial<Readonly<Record<OptionKind, string>>> {
  /** The name of the template for a piece of music. */
  readonly musicTemplate?: string | undefined;
}

const NOTHING: CreationChoice = {};

const useChoices = create<Readonly<Record<string, CreationChoice>>>(() => ({}));

export function useCreationChoice(draftId: string): CreationChoice {
  return useChoices((all) => all[draftId] ?? NOTHING);
}

export function chooseForCreation(draftId: string, change: CreationChoice): void {
  useChoices.setState((all) => ({ [draftId]: { ...all[draftId], ...change } }));
}

export function isCreation(action: QuickAction | undefined): action is CreationAction {
  return action !== undefined && action in OPTIONS_OF;
}

/** Returns the options for the message that is being sent, and resets them for the next one. */
export function takeCreationChoice(draftId: string): CreationChoice {
  const choice = useChoices.getState()[draftId] ?? NOTHING;
  useChoices.setState({ [draftId]: NOTHING });
  return choice;
}

/** Adds a line with the chosen options to the text. */
export function withCreationChoice(text: string, choice: CreationChoice): string {
  const action = quickActionIn(text);
  if (!isCreation(action)) return text;
  const said = OPTIONS_OF[action].flatMap((kind) => {
    const { name, options } = OPTION_TABLES[kind];
    const [untouched, ...others] = options;
    const chosen = others.find(({ id }) => id !== untouched.id && id === choice[kind]);
    return chosen ? `${inLanguage(name)}：${inLanguage(chosen.name)}` : [];
  });
  if (action === "音乐生成" && choice.musicTemplate)
    said.push(`${inLanguage(["模板", "Template"])}：${choice.musicTemplate}`);
  return said.length > 0 ? `${text}\n${said.join("，")}` : text;
}
