/** Unsaved changes to teams, by the team's id. */
import { z } from "zod";
import { orElse } from "../../../../shared/index.ts";

/** Stands for a team that doesn't exist yet. */
export const NEW_TEAM = "__new__";

const draftSchema = z.looseObject({ selectionKey: z.string() });
export type TeamDraft = z.infer<typeof draftSchema>;

const held = new Map<string, TeamDraft>();
const keyOf = (id: string) => `quorvel:pending-expert-draft:${id}`;

/** Stores drafts so that they survive a reload, if the page has access to storage. */
export const persistedTeamDrafts = {
  get(id: string): TeamDraft | undefined {
    const read = () => draftSchema.parse(JSON.parse(sessionStorage.getItem(keyOf(id)) ?? ""));
    const draft = held.get(id) ?? orElse(read, undefined);
    if (draft) held.set(id, draft);
    return draft;
  },
  set(id: string, draft: TeamDraft): void {
    held.set(id, draft);
    orElse(() => sessionStorage.setItem(keyOf(id), JSON.stringify(draft)), undefined);
  },
  delete(id: string): void {
    held.delete(id);
    orElse(() => sessionStorage.removeItem(keyOf(id)), undefined);
  },
};
