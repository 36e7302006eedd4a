/** Marks in the `_meta` of an editor's answer to an agent's call. */

/** The call was refused before anything was done. */
export const UNCHANGED = "quorvel/unchanged";
/**
 * The answer tells of changes that the agent doesn't know yet, such as the person's. From then on, the agent counts as
 * knowing them.
 */
export const TELLS_CHANGES = "quorvel/tells-changes";
