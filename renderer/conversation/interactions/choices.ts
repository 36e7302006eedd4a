/** The person's unsent answers to questions. They are kept while another thread is on screen. */
import { create } from "zustand";
import type { Question, QuestionAnswer } from "../../../shared/conversation/index.ts";
import { findInteraction, type PendingQuestions } from "./store.ts";

export interface Choice {
  /** The positions of the picked options, because their labels need not be unique. */
  readonly picked: readonly number[];
  readonly typed: string;
}

/** The answers by the question's position. */
export type Choices = Readonly<Record<number, Choice>>;

export const NO_CHOICE: Choice = { picked: [], typed: "" };

/** Picks or unpicks an option. If only one answer is allowed, it replaces the person's own text, and vice versa. */
export function withPick({ multi_select }: Question, { picked, typed }: Choice, place: number): Choice {
  if (!multi_select) return { picked: [place], typed: "" };
  return { picked: picked.includes(place) ? picked.filter((one) => one !== place) : [...picked, place], typed };
}

export function withTypedAnswer({ multi_select }: Question, { picked }: Choice, typed: string): Choice {
  return { picked: multi_select ? picked : [], typed };
}

export function isAnswered({ picked, typed }: Choice = NO_CHOICE): boolean {
  return picked.length > 0 || typed.trim() !== "";
}

export function answersOf(questions: readonly Question[], choices: Choices): QuestionAnswer[] {
  return questions.flatMap(({ question, options }, place) => {
    const choice = choices[place];
    if (!choice || !isAnswered(choice)) return [];
    const selected_options = options.filter((_, index) => choice.picked.includes(index)).map(({ label }) => label);
    const typed = choice.typed.trim();
    return [{ question, selected_options, ...(typed && { custom_input: typed }) }];
  });
}

export const useChoices = create<Readonly<Record<string, Choices>>>(() => ({}));

export function pickedAnswers({ requestId, questions }: PendingQuestions): QuestionAnswer[] {
  return answersOf(questions, useChoices.getState()[requestId] ?? {});
}

export function keepChoice(requestId: string, place: number, choice: Choice): void {
  useChoices.setState((all) => {
    const stillAsked = Object.entries(all).filter(([id]) => findInteraction(id));
    return { ...Object.fromEntries(stillAsked), [requestId]: { ...all[requestId], [place]: choice } };
  }, true);
}
