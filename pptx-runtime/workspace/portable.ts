/** What pages may load of this folder. */

/** Commits of what is being typed, which may come under the handle of a page's flush. */
export const RENDERER_FLUSH_MUTATION_METHODS: ReadonlySet<string> = new Set(["editText", "editTableCell", "setNotes"]);
