/**
 * Tells an agent what its undo or redo has reached, and what the next one would. That can be an edit of the person, or
 * all edits of an earlier run.
 */
import { slideDurableId } from "../../file/index.ts";
import type { DocumentState } from "../../persistence/index.ts";
import { type Step, stateOf } from "../scheduler/history.ts";
import { requireAccess, type Workspace } from "../session/workspace.ts";

interface LastStep {
  readonly direction: "undo" | "redo";
  /** The revision to which the undo or redo has led. */
  readonly revision: number;
  /** The run within which the agent went back or forth. */
  readonly runId?: string | undefined;
}

const VERBS = { undo: ["took back", "take back"], redo: ["made again", "make again"] } as const;
/** If there are more pages, only their number is given. */
const MAX_LISTED = 12;
const list = new Intl.ListFormat("en");

/** Returns undefined if the document has changed since. */
export function describeLastStep(
  workspace: Workspace,
  ownerToken: string,
  { direction, revision, runId }: LastStep,
): string | undefined {
  const { document } = requireAccess(workspace, ownerToken);
  const { undoStack, redoStack } = workspace.scheduler.stepsInReach(document, { ownerToken, runId });
  const [earlier, later] = [undoStack.at(-1), redoStack.at(-1)];
  const { state } = document;
  const isOwn = runId !== undefined;
  const before = earlier && inWords(earlier.step, stateOf(earlier), state, isOwn);
  const after = later && inWords(later.step, state, stateOf(later), isOwn);
  const [done, next] = direction === "undo" ? [after, before] : [before, after];
  if (!done || document.revision !== revision) return undefined;

  const [did, would] = VERBS[direction];
  const isTheirs = direction === "undo" && !isOwn && later?.step.isPersons;
  const advice = isTheirs ? " Redo it unless they asked for that." : "";
  // After a person's edit in the middle of a run, the agent's earlier edits stand, but undo doesn't reach them.
  const end =
    direction === "undo" && isOwn ? "No other edit of yours can be undone." : `There is nothing more to ${direction}.`;
  return `${did} ${done}.${advice} ${next ? `The next ${direction} would ${would} ${next}.` : end}`;
}

function inWords(step: Step, before: DocumentState, after: DocumentState, isOwn: boolean): string {
  const idsIn = ({ opened }: DocumentState) => opened.deck.slides.map(slideDurableId);
  const [was, is] = [idsIn(before), idsIn(after)];
  const pages = (verb: string, all: readonly string[], isMeant: (id: string) => boolean) => {
    const numbers = all.flatMap((id, index) => (isMeant(id) ? [`${index + 1}`] : []));
    if (numbers.length === 0) return [];
    if (numbers.length > MAX_LISTED) return [`${verb} ${numbers.length} pages`];
    return [`${verb} ${numbers.length > 1 ? "pages" : "page"} ${list.format(numbers)}`];
  };
  const changes = [
    ...(step.slideIds === "all"
      ? ["changed the whole deck"]
      : pages("changed", is, (id) => was.includes(id) && step.slideIds.includes(id))),
    ...pages("added", is, (id) => !was.includes(id)),
    ...pages("deleted", was, (id) => !is.includes(id)),
  ];
  return `${whose(step, isOwn)} (${changes.join(", ") || "changed the order or the settings of pages"})`;
}

function whose({ isPersons, editCount }: Step, isOwn: boolean): string {
  if (isOwn) return "your edit";
  if (isPersons) return "the person's edit";
  return editCount === 1 ? "an agent's edit" : `an agent's ${editCount} edits`;
}
